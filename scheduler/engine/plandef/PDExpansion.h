#pragma once

#include "scheduler/engine/plandef/PDConstraint.h"
#include "scheduler/engine/plandef/PDProgram.h"

#include <unordered_map>

class QXEDiscreteResource;
class QXEJob;
class QXEQuantityResource;
class QXEResource;
class QXEResourcePool;

struct PDStopped {}; // the user doesn't want to wait

// Runs a program: every loop turn by turn, every call with its arguments in place of the parameters. Calls and loops
// wait on a stack of the expansion's own. What grows beyond all measure is a PDError.
class PDExpansion {
public:
    PDExpansion(const PDProgram& program, QXEScheduler& scheduler);

    // For the text of a class: its slots mean those of the object.
    void standFor(const QXEStruct& owner, const QXEStruct& object);

    PDStatements run();

private:
    struct Value {
        int term = -1; // of sets their place among them
        QXEObject* object = nullptr;
        bool isSet = false;
    };

    // A formula behind its operands: parts that are sets, and how the two before them join. Known sets are one part.
    struct Set {
        struct Part {
            enum Kind { known, variable, element, either, except } kind;
            int term = -1;
            boxarith::set elements = {};
        };
        std::vector<Part> parts;

        static Set of(int low, int high);
        static Set of(int variable) { return {{{Part::variable, variable}}}; }
        bool isKnown() const { return parts.size() == 1 && parts[0].kind == Part::known; }
    };

    struct Member {
        QXEObject* object;
        int condition; // whether it is one: -1 always, else a term
    };

    // Where the locals of the present function are.
    struct Scope {
        int outer, base;
    };

    // How much there was before a turn.
    struct Mark {
        std::size_t terms, required, variables, sets, values, locals;
    };

    struct Frame {
        int step; // of the loop, or behind the call
        Scope scope;
        bool isLoop;
        std::vector<Member> members = {};
        std::int64_t at = 0, last = -1;
        int total = -1; // the term of all turns so far
        Mark mark = {};
    };

    const PDProgram& program_;
    QXEScheduler& scheduler_;
    std::unordered_map<const QXEVariable*, QXEVariable*> slots_;
    PDStatements made_;
    std::vector<Set> sets_;
    std::vector<Value> values_;
    std::vector<Value> locals_;
    std::vector<Frame> frames_;
    Scope scope_{0, 0};
    int at_ = 0;
    std::size_t work_ = 0;

    [[noreturn]] void refuse(int code, const QXEObject* object = nullptr) const;
    void count();

    int term(PDTerm term);
    int whole(int number) { return term(PDTerm(PDTerm::whole, number)); }
    int truth(bool value) { return term(PDTerm(PDTerm::truth, value)); }
    int known(const boxarith::set& elements);
    int apply(unsigned code, int a, int b = -1) { return term(PDTerm(code, a, b)); }
    int join(unsigned code, int chain, int next) { return chain < 0 ? next : apply(code, chain, next); }
    int declared(PDVariable variable);

    void push(int term) { values_.push_back({term}); }
    void push(QXEVariable* variable);
    void pushSet(Set set);
    Set popSet();
    Value pop();
    Value& local(int place);
    Value declare(std::string_view name, int type);

    void run(const PDStep& step);
    void pushOperand(const PDStep& step);
    int result(const PDStep& step);
    void useSlot(const PDStep& step);
    void passOver(const QXEObject* object);

    void gather(int count);
    void except();
    int isIn(int number, const Set& set);
    int variableOf(const Value& value);

    void call(const PDStep& step);
    void finish();
    int builtIn(const PDStep& step);
    int demand(const QXEJob& job, const QXEDiscreteResource& resource);
    int isChosen(const QXEJob& job, const QXEResource& resource, const QXEResourcePool* pool);
    template <class Object>
    const Object& object(const Value& value) const;

    void beginLoop(const PDStep& step);
    std::vector<Member> members(const PDStep& step);
    void nextTurn();
    void endTurn(const PDStep& step);
    int nothing(int aggregate);
    int ifMember(int aggregate, int condition, int value);
};
