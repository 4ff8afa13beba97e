/*
 * Gives objects their slots, and turns free-hand texts into solver definitions that are called
 * with those slots. A class holds the pattern: a new object clones its slots, then its
 * constraints, and then takes over its texts. A text is read into an existing model as a
 * definition with the slots as parameters, and GenerateFHCs later calls it with the variables of
 * the object. Parameters and arguments are matched by place, so the order of the slots matters as
 * much as their names.
 */
#include "scheduler/engine/QXEStruct.h"
#include "scheduler/engine/QXEScheduler.h"

#include <algorithm>

// ---- structures

QXEStruct::QXEStruct(const char* name, QXEScheduler* scheduler) : QXENamedObject(name, scheduler) {
    // A default name contains the object's number, which is known once the base is built.
    if (GetName().empty()) QXEStruct::SetName(nullptr);
}

// For a structure "Mill" a slot "speed" becomes "Mill_speed", and an unnamed one at index 2
// becomes "Mill_slot2".
std::string QXEStruct::SlotName(std::size_t index) const {
    const std::string& name = slots_[index]->GetName();
    return GetName() + "_" + (name.empty() ? "slot" + std::to_string(index) : name);
}

void QXEStruct::SetName(const char* name) {
    const bool empty = !name || !*name;
    QXENamedObject::SetName(empty ? ("Struct" + std::to_string(GetId())).c_str() : name);
    // The solver's names begin with the structure's name, so they must follow when it changes.
    for (std::size_t i = 0; i < slots_.size(); ++i) slots_[i]->SetSolverName(SlotName(i));
}

// Answers 1 if the slot was added, 0 for null and 2 if its name is taken. Unnamed slots may be
// added repeatedly.
int QXEStruct::AddSlot(QXEVariable* slot) {
    if (!slot) return 0;
    if (!slot->GetName().empty() && GetSlot(slot->GetName().c_str())) return 2;
    // Among slots that rank equal the new one goes last, so those before it keep their index.
    const auto place = std::upper_bound(slots_.begin(), slots_.end(), slot, QXEOrder{});
    const std::size_t index = std::size_t(place - slots_.begin());
    slots_.insert(place, slot);
    slot->SetSolverName(SlotName(index));
    return 1;
}

QXEVariable* QXEStruct::GetSlot(const char* name) const {
    if (!name || !*name) return nullptr;
    for (QXEVariable* slot : slots_)
        if (slot->GetName() == name) return slot;
    return nullptr;
}

int QXEStruct::AddConstraint(QXEConstraint* constraint) {
    if (!constraint) return 0;
    if (std::find(constraints_.begin(), constraints_.end(), constraint) != constraints_.end()) return 2;
    constraints_.push_back(constraint);
    return 1;
}

int QXEStruct::QXIAddSlot(IQXEVariable* slot) { return AddSlot(Unwrap<QXEVariable>(slot)); }
IQXEVariable* QXEStruct::QXIGetSlot(const char* name) { return GetSlot(name); }
int QXEStruct::QXIAddConstraint(IQXEConstraint* constraint) { return AddConstraint(Unwrap<QXEConstraint>(constraint)); }

// ---- free-hand constraints

// A definition in the solver's notation, with the slots as its parameters.
std::string QXEStruct::Definition(const std::string& name, const char* text) const {
    // For a definition "Sum", a slot "a" and an unnamed second one, the parameters are called a
    // and slot1, each after its type. They lack the structure's name, so one definition can serve
    // the objects of a class. The heading takes exactly one line, and callers pass 1 to the parser
    // so that refusals count from the user's text.
    std::string definition = "model " + name + "(";
    for (std::size_t i = 0; i < slots_.size(); ++i) {
        const std::string& slot = slots_[i]->GetName();
        if (i > 0) definition += ", ";
        definition += slots_[i]->GetTypeStr();
        definition += " " + (slot.empty() ? "slot" + std::to_string(i) : SolverWord(slot));
    }
    return definition + ") {\n" + (text ? text : "") + "\n};\n";
}

std::string QXEStruct::TryFHC(const char* name, const char* text) {
    QXEScheduler* scheduler = GetScheduler();
    const unsigned model = scheduler ? scheduler->GetUir() : 0;
    if (!model) return {};
    // Statements of two classes may have the same name.
    const unsigned scope = uir_get_scope(model, uir_get_main_system(model));
    const std::string plain = SolverWord(name && *name ? name : "FreeHand");
    std::string unique = plain;
    // If FreeHand is taken, FreeHand_2 is tried, then FreeHand_3, until a name is free.
    for (int i = 2; uir_scope_find(model, scope, unique.c_str()); ++i) unique = plain + "_" + std::to_string(i);
    std::string refusal = scheduler->Parse(Definition(unique, text), 1);
    // The handle is found by the unique name and kept for GenerateFHCs; a refused text leaves
    // none.
    if (refusal.empty()) freeHands_.push_back(uir_scope_find(model, scope, unique.c_str()));
    return refusal;
}

int QXEStruct::CheckFHC(const char* name, const char* text) {
    QXEScheduler* scheduler = GetScheduler();
    return scheduler ? scheduler->Check(Definition(SolverWord(name && *name ? name : "FreeHand"), text), 1) : 1;
}

// ---- classes

int QXEClass::AddSlot(QXEVariable* slot) {
    const int answer = QXEStruct::AddSlot(slot);
    // The slots of a class are patterns. Left in the scheduler's list, they would become variables
    // of the model themselves.
    if (answer == 1 && GetScheduler()) RemoveLast(GetScheduler()->variables, slot);
    return answer;
}

int QXEClass::AddConstraint(QXEConstraint* constraint) {
    const int answer = QXEStruct::AddConstraint(constraint);
    // Likewise the pattern must not be generated: it speaks of the class's slots, and its clones
    // are relinked to those of an object.
    if (answer == 1 && GetScheduler()) RemoveLast(GetScheduler()->constraints, constraint);
    return answer;
}

int QXEClass::AddPDFreeHand(std::unique_ptr<PDFreeHand> text) {
    if (!text) return 0;
    texts_.push_back(std::move(text));
    return 1;
}

void QXEClass::Instantiate(QXEStruct& object) {
    // The slots come first, because the cloned constraints are relinked from the class's slots to
    // the object's. This happens once, at construction, so later additions to the class don't
    // reach the object.
    for (const QXEVariable* slot : GetSlots()) object.AddSlot(slot->Clone());
    for (const QXEConstraint* constraint : GetConstraints()) constraint->Clone()->Relink(*this, object);
    for (const auto& text : texts_) text->Instantiate(object);
}

// ---- objects

QXEStructObject::QXEStructObject(const char* name, QXEScheduler* scheduler, QXEClass* objectClass)
    : QXEStruct(name, scheduler), class_(objectClass) {
    if (class_) class_->Instantiate(*this);
}

QXEStructObject::~QXEStructObject() {
    if (!Detaches()) return;
    for (QXEVariable* variable : GetScheduler()->variables) // a slot may have been deleted before
        if (std::find(GetSlots().begin(), GetSlots().end(), variable) != GetSlots().end()) variable->Abandon();
}

void QXEStructObject::GenerateFHCs() {
    const unsigned model = GetScheduler()->GetUir();
    const auto apply = [&](const QXEStruct& owner) {
        if (owner.GetSlots().size() > GetSlots().size()) return; // it is older than its class's last slots
        for (const unsigned definition : owner.GetFHCs()) {
            const unsigned call = uir_create_model_ref(model, definition);
            // Arguments go by place: a class definition with 3 parameters gets the first 3 slots
            // of an object that has 5. The class's slots must therefore stand first and in the
            // same order.
            for (std::size_t i = 0; i < owner.GetSlots().size(); ++i)
                uir_add_arg(model, call, GetSlots()[i]->GetVarHandle());
            // The definition alone demands nothing of the object; the call added to the main
            // system does.
            uir_add_arg(model, uir_get_main_system(model), call);
        }
    };
    apply(*this);
    if (class_) apply(*class_);
}
