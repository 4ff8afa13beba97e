#pragma once
#include "interval/solver/model/Model.h"
#include "interval/solver/model/Values.h"
#include "interval/solver/search/Problem.h"
#include <map>
#include <unordered_map>

// A model together with the values of its variables and the core that searches it.
//
// The core is made when a method first asks for it, not when the model is unfolded: by then the given values are known,
// and what they fix never becomes a variable of a rule. A value given later that lies outside those first ones makes
// the core anew.
namespace interval {

class System final : public Problem {
public:
    System();

    Model model;
    std::string error; // of the last call that failed

    bool unfold(const boxarith::env& environment);
    void onAbort(bool (*requested)(void*), void* data);

    // The place of a variable in a table, or of an element with known indexes; -1: it has no value.
    int slotOf(Handle node);
    uir_table& table() { return *values; }
    void setTable(uir_table* table); // owned from now on

    Core* core() override;
    bool fitsCore() const { return built && !outgrown(); } // else the next one is another
    unsigned unfoldings() const override { return version; }
    Variable variableOf(unsigned handle) const override;
    Variable wholeOf(Variable real) const override;
    void read(std::vector<Given>& given) const override;
    void store() override;
    uir_table* newTable(const std::vector<Value>& low, const std::vector<Value>& high) const override;

private:
    struct Slot {
        Handle node;   // a variable or an array
        Value element; // its place in the array
    };
    struct First { // the value that the core started from
        boxarith::Reals bounds;
        bool given = false;
    };

    void placeVariables();
    bool placeElement(Handle node);
    bool outgrown() const;
    void build();
    Given givenAt(std::size_t slot) const;
    void write(uir_value& value, Value low, Value high) const;
    bool abortRequested() const { return requested != nullptr && requested(abortData); }

    boxarith::env environment;
    std::unique_ptr<uir_table> values;
    std::vector<Slot> slots;
    std::vector<int> slotOfNode;
    std::map<std::pair<Handle, Value>, int> slotOfElement;

    bool unfolded = false;
    std::unique_ptr<Core> built;
    unsigned version = 0;
    std::vector<Variable> variables;               // by slot, of the core that is built
    std::unordered_map<Variable, Variable> wholes; // by real variable, see wholeOf
    std::vector<First> first;

    bool (*requested)(void*) = nullptr;
    void* abortData = nullptr;
};

} // namespace interval
