/*
 * Declares the translation of a text into a program. The private base class reads the text and
 * calls the overrides here, which append steps to `program_` and keep the types of the pending
 * values in `values_`. compile() starts the reading and hands over the result. After a mistake
 * nothing is undone: the error leaves compile(), and the unfinished program stays behind in the
 * compiler.
 */
#pragma once

#include "scheduler/engine/PDParse.h"
#include "scheduler/engine/QXEStruct.h"
#include "scheduler/engine/plandef/PDProgram.h"
#include "scheduler/engine/plandef/PDReader.h"

#include <unordered_map>

// Reads a text into a program. All names are looked up and all types checked here, so that running it hardly fails.
class PDCompiler : private PDReader {
public:
    PDCompiler(const dstring& text, QXEFindObject& find) : PDReader(text.view()), find_(find) { program_.text = text; }

    PDProgram compile(); // throws a PDError

private:
    // What is known of a value before it exists.
    struct Value {
        int type;
        // Where the value comes from, for messages; set() also tells intervals from other sets by
        // it.
        const PDToken* token;
        bool mayBeWhole = false; // a real number that the solver could take for a whole one
    };

    // Only referred to, so it has to outlive the compiler.
    QXEFindObject& find_;
    PDProgram program_;
    // In the order of the steps that make them, the latest last.
    std::vector<Value> values_;
    // Functions are noted here as well as loops. The innermost is last, so ends have to come in
    // the reverse order of beginnings.
    std::vector<int> loops_; // their first steps
    // Filled by objectClass, which has to see the token of a class before a local or parameter
    // that points to it is used.
    std::unordered_map<const PDToken*, const QXEClass*> classes_;

    // Mistakes that the reader itself finds end the translation in the same way as those found
    // here.
    void refuse(const PDError& error) override { throw error; }
    [[noreturn]] void refuse(int code, const PDToken& token) const { throw errorAt(code, token); }
    PDError mistake(int code, const PDToken& name);

    void variable(PDToken& name) override;
    void member(PDToken& owner, PDToken& member, const PDLocal* local) override;
    void argument(PDToken& name, const PDParameter& parameter) override;
    void objectClass(PDToken& name) override;

    void local(const PDLocal& local, const PDToken& name) override;
    void localArgument(const PDLocal& local, const PDParameter& parameter, const PDToken& name) override;
    void literal(const PDToken& token) override;
    void interval(const PDToken& low, const PDToken& high) override;
    void set(int elements, const PDToken& token) override;
    void operation(int code, int operands, const PDToken& token) override;
    void call(const PDFunction& function, int arguments, const PDToken& name) override;

    void beginMembers(int members, int owners, const PDLocal& variable) override;
    void beginRange(const PDToken& low, const PDToken& high, const PDLocal& variable) override;
    void endEach(int aggregate, const PDToken& token) override;

    void declaration(const PDLocal& variable, bool initialised, const PDToken& name) override;
    void statement(const PDToken& first) override;
    void beginFunction(const PDFunction& function, const PDLocal& result, const PDToken& name) override;
    void endFunction(const PDToken& name) override;

    PDStep& step(PDStep::Kind kind, const PDToken& token);
    void push(int type, const PDToken& token, bool mayBeWhole = false) {
        values_.push_back({type, &token, mayBeWhole});
    }
    Value pop();
    // Gives ptReal if one of them is real, otherwise ptInt.
    int popNumbers(int count, const PDToken& token, bool& mayBeWhole);
    void makeReal(const PDToken& token);
    void useVariable(QXEVariable& variable, const PDToken& name);
    void useSlot(const PDLocal& owner, QXEVariable& slot, const PDToken& name);
    QXEObject* findObject(const PDToken& name, int kind);
    void checkClass(const QXEClass* given, const PDParameter& parameter, const PDToken& name);
    PDError misfit(const PDToken& name, const PDParameter& parameter); // an argument of another type or class
    void checkArgument(const Value& value, const PDParameter& parameter);
    // Makes room for the local in the program, unless it belongs to a function.
    void keepPlace(const PDLocal& local);
};
