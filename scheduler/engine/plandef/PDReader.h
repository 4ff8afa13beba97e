#pragma once

#include "scheduler/engine/plandef/PDScanner.h"

#include <stdexcept>

// Messages of the module "PDPARSER".
enum PDMessage : int {
    pmeSyntax = 10000,
    pmeNumber = 10022,
    pmeNotBoolean = 10040,
    pmeFunction = 10041,
    pmeMember = 10042,
    pmeVariable = 10045,
    pmeArgument = 10048,
    pmeSolverName = 10049,
    pmeJobConsumes = 10050,
    pmeClass = 10051,
    pmeSameParameter = 10052,
    pmeArgumentCount = 10053,
    pmeArgumentType = 10054,
    pmeNestedFunction = 10055,
    pmeSameFunction = 10056,
    pmeFunctionIsVariable = 10057,
    pmeSameVariable = 10058,
    pmeVariableIsFunction = 10059,
    pmeTooLarge = 10060,
    pmeOperands = 10061,
};

struct PDError {
    int code = 0;
    int line = 0;
    std::string text, extra;
};

// A variable, parameter or iteration variable that the text declares.
struct PDLocal {
    std::string_view name;
    int type;
    const PDToken* className; // of objects; null: none
    int index;                // among all that are in sight
};

struct PDParameter {
    int type;
    int kind;                           // what to look for (PDNameKind)
    const PDToken* className = nullptr; // null: an object of any class
    int jobMessage = pmeArgument;       // when it is a job and shouldn't be
    bool isDeclared = false;            // by the text itself: then anything else is of the wrong type
};

// min and max, functions of the solver, those of the language, and those that the text declares.
struct PDFunction {
    enum Kind { unknown, extreme, solver, builtIn, declared } kind = unknown;
    int code = 0; // of the solver's operation, or a PDBuiltIn, or the place among the declared ones
    std::string_view name;
    int type = ptUnknown;
    std::vector<PDParameter> parameters;
};

enum PDBuiltIn : int {
    pbNumRequired,
    pbDemand,
    pbConsumption,
    pbConsumptionPerTime,
    pbEq,
    pbHasResource,
    pbIsSubjob,
    pbIsChosen,
    pbVoidAssignment,
    pbIsAssigned,
};

// Reads a text by the grammar and calls the operations below in the order of the text, operands before their operator.
// Nested expressions wait on a stack of the reader's own, so the depth of a text never meets the stack of the thread.
class PDReader {
public:
    explicit PDReader(std::string_view text) : tokens_(PDScan(text)) {}
    virtual ~PDReader() = default;
    PDReader(const PDReader&) = delete;
    PDReader& operator=(const PDReader&) = delete;

    void read(); // throws a PDError where the text can't be read any further

protected:
    virtual void refuse(const PDError& error) = 0; // a text whose grammar is right; reading goes on if this returns

    // Names that the text doesn't declare itself, and what is said of its own.
    virtual void variable(PDToken& name) = 0;
    virtual void member(PDToken& owner, PDToken& member, const PDLocal* local) = 0;
    virtual void argument(PDToken& name, const PDParameter& parameter) = 0;
    virtual void objectClass(PDToken& name) = 0;

    virtual void local(const PDLocal&, const PDToken&) {}
    virtual void localArgument(const PDLocal&, const PDParameter&, const PDToken&) {}
    virtual void literal(const PDToken&) {}
    virtual void interval(const PDToken& /*low*/, const PDToken& /*high*/) {}
    virtual void set(int /*elements*/, const PDToken&) {}
    virtual void operation(int /*code*/, int /*operands*/, const PDToken&) {}
    virtual void call(const PDFunction&, int /*arguments*/, const PDToken&) {}

    virtual void beginMembers(int /*members*/, int /*arguments*/, const PDLocal&) {}
    virtual void beginRange(const PDToken& /*low*/, const PDToken& /*high*/, const PDLocal&) {}
    virtual void endEach(int /*aggregate*/, const PDToken&) {}

    virtual void declaration(const PDLocal&, bool /*initialised*/, const PDToken&) {}
    virtual void statement(const PDToken&) {} // the expression read last has to hold
    virtual void beginFunction(const PDFunction&, const PDLocal& /*result*/, const PDToken&) {}
    virtual void endFunction(const PDToken&) {}

    [[noreturn]] void refuseSyntax(const char* text = "parse error") const;
    static PDError errorAt(int code, const PDToken& token) { return {code, token.line, std::string(token.text), {}}; }
    void refuse(int code, const PDToken& token) { refuse(errorAt(code, token)); }
    bool inFunction() const { return inFunction_; }

    std::vector<PDToken> tokens_;
    std::size_t at_ = 0; // the next token; those before it were understood

private:
    // How strongly parts of an expression hold together.
    enum class Level {
        end,
        everything, // "all" and "exists" take all to their right
        implication,
        disjunction,
        conjunction,
        negation,
        difference,
        relation,
        equality,
        membership,
        aggregation, // "sum" and its like end before a comparison
        sum,
        product,
        sign,
        power,
        bracket,
    };
    struct Operator {
        PDWord word;
        Level level;
        int code;
        bool chains;
    };
    // What waits for the rest of its operands.
    struct Open {
        enum Kind { operation, aggregate, bracket, call, set, members } kind;
        Level level;
        int code;     // of the operation, the aggregate or the members
        int operands; // that are read
        std::size_t token;
        const PDFunction* function = nullptr;
    };

    std::vector<Open> open_;
    std::vector<PDLocal> locals_;
    std::size_t scope_ = 0; // where the innermost scope of declarations begins
    std::vector<PDFunction> functions_;
    bool inFunction_ = false;

    const PDToken& next(std::size_t distance = 0) const;
    PDToken& take(PDWord word, PDLayout layout = PDLayout::tight);
    bool takeIf(PDWord word, PDLayout layout = PDLayout::tight);

    void statements(PDWord end);
    void statement();
    void declarators(int type);
    void function(int type);
    PDFunction functionHead(int type, const PDToken& name);
    PDParameter parameter();

    void expression();
    bool operand();
    bool identifier();
    bool openCall(PDToken& name);
    bool each();
    void aggregate(const PDToken& variable, int type, const PDToken* className);
    bool goesOn(std::size_t bottom);
    bool close();
    void reduce(std::size_t bottom, Level level, bool chains);
    void push(Open open);

    const PDLocal* findLocal(std::string_view name) const;
    const PDLocal& declare(const PDToken& name, int type, const PDToken* className = nullptr);
    const PDFunction& findFunction(const PDToken& name) const;
    const PDParameter& nextParameter() const;
    void finishCall(const Open& open);
    static const Operator* binary(PDWord word);
};
