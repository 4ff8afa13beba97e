#pragma once

#include "interval/boxarith/boxarith.h"
#include "scheduler/engine/QXEConstraint.h"

#include <memory>

// One value in the statements of a text: a number, a variable, or an operation on values that stand before it.
struct PDTerm {
    enum Kind : int {
        whole, // `a`
        real,
        truth,       // `a`: 0 or 1
        variable,    // that the model knows
        declared,    // the text's own, by its place `a`
        chosen,      // whether the pool usage `a` has the resource `b`; objects by their numbers: they may go before
        idle,        // whether the pool usage `a` has no resource at all
        consumption, // in all, of the job `a` from the stock `b`; the usages may come later
        consumptionPerTime,
        operation,
    };
    Kind kind;
    unsigned code = 0; // of the operation
    int a = -1, b = -1;
    union {
        double number;
        QXEVariable* variableObject;
    };

    explicit PDTerm(Kind kind, int a = -1, int b = -1) : kind(kind), a(a), b(b), number(0) {}
    PDTerm(unsigned code, int a, int b) : kind(operation), code(code), a(a), b(b), number(0) {}
};

// A variable that a text declares, or a set that it lists.
struct PDVariable {
    std::string name;
    int type;
    std::shared_ptr<const boxarith::set> elements; // null: open
};

// What a text says about the model, with all loops and calls worked out.
struct PDStatements {
    std::vector<PDTerm> terms;
    std::vector<int> required; // terms that are true
    std::vector<PDVariable> variables;
};

// The statements of one text as a part of the model. No value in them needs a variable of its own: the solver sees the
// expressions as they were written.
class PDConstraint : public QXEConstraint {
public:
    PDConstraint(PDStatements statements, QXEScheduler* scheduler); // creates the variables too

    QXEConstraint* Clone() const override { return new PDConstraint(*this); }
    using QXEConstraint::Relink;
    void Relink(QXEVariable* from, QXEVariable* to) override;
    void AddTo(PlanBuilder& plan) const override;

protected:
    unsigned Build(unsigned model) override;

private:
    PDStatements statements_;
    std::vector<QXEVariable*> variables_;

    unsigned Node(unsigned model, const PDTerm& term, const std::vector<unsigned>& nodes) const;
    unsigned ChosenNode(unsigned model, const PDTerm& term) const;
    unsigned ConsumptionNode(unsigned model, const PDTerm& term) const;
    template <class Object>
    Object* Find(int number) const; // null: deleted
};
