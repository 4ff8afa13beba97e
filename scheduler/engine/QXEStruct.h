#pragma once

#include "scheduler/engine/IQXEStruct.h"
#include "scheduler/engine/QXEConstraint.h"

#include <memory>
#include <vector>

class QXEStruct : public QXENamedObject, public virtual IQXEStruct {
public:
    QXEStruct(const char* name, QXEScheduler* scheduler);

    void SetName(const char* name) override; // a structure without a name is called "Struct" and its number

    int QXIAddSlot(IQXEVariable* slot) override;
    IQXEVariable* QXIGetSlot(const char* name) override;
    int QXIAddConstraint(IQXEConstraint* constraint) override;
    void AddFHC(const char* name, const char* text) override { TryFHC(name, text); }
    int CheckFHC(const char* name, const char* text) override;

    std::string TryFHC(const char* name, const char* text); // what the solver has against it

    // 1 added, 2 already there, 0 null.
    virtual int AddSlot(QXEVariable* slot);
    virtual int AddConstraint(QXEConstraint* constraint);
    QXEVariable* GetSlot(const char* name) const; // null: none
    const std::vector<QXEVariable*>& GetSlots() const { return slots_; }
    const std::vector<QXEConstraint*>& GetConstraints() const { return constraints_; }
    const std::vector<unsigned>& GetFHCs() const { return freeHands_; } // definitions in the solver's model
    void Reset() override { freeHands_.clear(); }                       // they were part of the solver's model

private:
    std::vector<QXEVariable*> slots_;
    std::vector<QXEConstraint*> constraints_;
    std::vector<unsigned> freeHands_;

    std::string SlotName(std::size_t index) const;
    std::string Definition(const std::string& name, const char* text) const;
};

// A text of the modelling language that a class keeps, to state it anew for each of its objects.
class PDFreeHand {
public:
    virtual ~PDFreeHand() = default;
    virtual void Instantiate(QXEStruct& object) = 0;
};

// The slots and constraints of a class are patterns and no part of the model.
class QXEClass : public QXEStruct, public virtual IQXEClass {
public:
    using QXEStruct::QXEStruct;

    int AddSlot(QXEVariable* slot) override;
    int AddConstraint(QXEConstraint* constraint) override;
    int AddPDFreeHand(std::unique_ptr<PDFreeHand> text); // 1 added, 0 null

    // Gives the object, which has no slots yet, its own copies of everything.
    void Instantiate(QXEStruct& object);

private:
    std::vector<std::unique_ptr<PDFreeHand>> texts_;
};

class QXEStructObject : public QXEStruct {
public:
    QXEStructObject(const char* name, QXEScheduler* scheduler, QXEClass* objectClass = nullptr);
    ~QXEStructObject() override; // its slots stay: others may refer to them

    QXEClass* GetClass() const { return class_; }
    void GenerateFHCs(); // applies the free-hand constraints, own and of the class, to the object's slots

private:
    QXEClass* class_;
};
