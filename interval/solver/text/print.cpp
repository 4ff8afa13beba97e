/*
 * Writes a model as text by working off a stack of parts instead of recursing. Each part is either
 * finished text or a node with the way it is to be written; taking a node off the stack puts its
 * own pieces back on, until only text is left. Declarations are gathered by scope beforehand, so
 * that each block can write its own ahead of its statements. Operands that are operations get
 * parentheses, whatever their precedence, so the text groups as the tree does.
 */
#include "interval/solver/text/print.h"
#include <charconv>
#include <ostream>

namespace interval {

using boxarith::Operation;

namespace {

// Parts of the text that are still to be written, the next one last: trees may be deeper than the program's own stack.
class Printer {
public:
    // Handles start at 1 here because 0 stands for no node. Going through them in ascending order
    // keeps the declarations of a scope in the order of their handles. Bound nodes are left out:
    // the heads of models and loops write their variables themselves.
    Printer(const Model& model, std::ostream& stream) : model(model), stream(stream) {
        for (Handle node = 1; node < model.size(); ++node) {
            const bool declared = model[node].kind == Node::variable || model[node].kind == Node::definition;
            if (declared && !model[node].bound) locals[model[node].scope].push_back(node);
        }
    }

    void run() {
        block(model.mainBlock(), model.mainBlock(), 0);
        while (!parts.empty()) {
            // The part is moved out before anything is written, since the calls below push onto
            // `parts` and may move its storage.
            const Part part = std::move(parts.back());
            parts.pop_back();
            if (part.node == 0)
                stream << part.text;
            else if (part.how == statement)
                writeStatement(part.node, part.indent);
            else
                writeExpression(part.node, part.how);
        }
    }

private:
    // How an expression stands there: alone, or as an operand that keeps together.
    enum How { statement, alone, operand };

    // With `node` 0 the part is plain text and the other fields don't matter; otherwise `text` is
    // ignored. `indent` is used for statements only.
    struct Part {
        std::string text;
        Handle node = 0;
        How how = alone;
        int indent = 0;
    };

    // What is written in order is put down in reverse.
    void write(std::vector<Part> sequence) {
        for (std::size_t i = sequence.size(); i-- > 0;) parts.push_back(std::move(sequence[i]));
    }

    static std::string margin(int indent) { return std::string(4 * indent, ' '); }

    static std::string textOf(double value, bool real) {
        char buffer[32];
        // Without a precision, `to_chars` gives the shortest text that reads back as the same
        // double, at most 24 characters, so the buffer is large enough.
        const auto end = std::to_chars(buffer, buffer + sizeof buffer, value).ptr;
        std::string text(buffer, end);
        // A real has to show that it is one: 3 becomes `3.0`. Texts with a point or an exponent do
        // so already, and the `n` keeps `inf` and `nan` as they are.
        if (real && text.find_first_of(".en") == text.npos) text += ".0";
        return text;
    }

    // A node without a name gets one from its handle, such as `_17`. The scanner takes the
    // underscore for a letter, so this reads back as a name.
    std::string nameOf(Handle node) const {
        const std::string& name = model.name(node);
        return name.empty() ? "_" + std::to_string(node) : name;
    }

    static std::string typeName(Type type) {
        // Indexed by the value of `Type`, so the order has to follow that enumeration.
        constexpr const char* names[] = {"", "bool", "int", "real", "set"};
        return names[static_cast<int>(type)];
    }

    std::string declaration(Handle variable) const {
        const Node& node = model[variable];
        std::string text = typeName(node.type) + " " + nameOf(variable);
        // The arguments of an array are pairs of bounds, low and high for each dimension: 0, 2, 1,
        // 3 become `[0..2, 1..3]`.
        for (std::size_t i = 0; i + 1 < node.arguments.size(); i += 2)
            text += (i == 0 ? "[" : ", ") + textOf(model.number(node.arguments[i]).low, false) + ".." +
                    textOf(model.number(node.arguments[i + 1]).low, false);
        return node.arguments.empty() ? text : text + "]";
    }

    // Declarations go before the statements because these may use their names. `scope` selects the
    // declarations and `body` the statements; for models and loops, `scope` is the node itself and
    // `body` is its block.
    void block(Handle scope, Handle body, int indent) {
        std::vector<Part> sequence;
        for (const Handle node : locals[scope]) {
            if (model[node].kind == Node::variable) {
                sequence.push_back({margin(indent) + declaration(node) + ";\n"});
                continue;
            }
            std::string head = margin(indent) + "model " + nameOf(node) + "(";
            for (std::size_t i = 0; i < model[node].arguments.size(); ++i)
                head += (i == 0 ? "" : ", ") + declaration(model[node].arguments[i]);
            sequence.push_back({head + ") {\n"});
            // As a statement, a definition stands for what is between its braces: `writeStatement`
            // sends it back to `block` with the definition as scope.
            sequence.push_back({"", node, statement, indent + 1});
            sequence.push_back({margin(indent) + "}\n"});
        }
        for (const Handle node : model[body].arguments) sequence.push_back({"", node, statement, indent});
        write(std::move(sequence));
    }

    void writeStatement(Handle handle, int indent) {
        const Node& node = model[handle];
        if (node.kind == Node::definition) return block(handle, node.body, indent);
        // A conjunction over a range becomes a `for` loop when it is a statement by itself; inside
        // an expression, `writeAggregate` writes it as `all`. Arguments 0, 1 and 3 are the loop
        // variable and the two ends of its range.
        if (node.kind == Node::aggregate && node.code == codeAnd && node.arguments.size() == 4) {
            // The body stands behind the head: it has to be put down first.
            parts.push_back({margin(indent) + "}\n"});
            block(handle, node.body, indent + 1);
            return write({{margin(indent) + "for (" + nameOf(node.arguments[0]) + " in "},
                          {"", node.arguments[1], operand},
                          {".."},
                          {"", node.arguments[3], operand},
                          {") {\n"}});
        }
        write({{margin(indent)}, {"", handle, alone}, {";\n"}});
    }

    void list(std::vector<Part>& sequence, std::span<const Handle> nodes) {
        for (std::size_t i = 0; i < nodes.size(); ++i) {
            if (i > 0) sequence.push_back({", "});
            // Handle 0 has to be caught here, since a part with node 0 counts as text and would
            // leave a gap between the commas.
            if (nodes[i] == 0)
                sequence.push_back({"true"});
            else
                sequence.push_back({"", nodes[i], alone});
        }
    }

    void writeExpression(Handle handle, How how) {
        const Node& node = model[handle];
        std::vector<Part> sequence;
        const auto call = [&](const std::string& name, const char* open, const char* close,
                              std::span<const Handle> nodes) {
            sequence.push_back({name + open});
            list(sequence, nodes);
            sequence.push_back({close});
        };
        const std::span<const Handle> arguments(node.arguments);
        switch (node.kind) {
        case Node::variable:
        case Node::definition:
            sequence = {{nameOf(handle)}};
            break;
        case Node::number:
            sequence = {{numberText(handle, how)}};
            break;
        case Node::element:
            call(nameOf(arguments[0]), "[", "]", arguments.subspan(1));
            break;
        case Node::call:
            // For a call, `code` is the handle of the model that is called; for a native one it is
            // an index into the names below.
            call(nameOf(node.code), "(", ")", arguments);
            break;
        case Node::native: {
            constexpr const char* names[] = {"precedence", "no_overlap", "capacity", "pool_uses", "stock"};
            call(names[node.code], "(", ")", arguments);
            break;
        }
        case Node::aggregate:
            writeAggregate(node, sequence);
            break;
        case Node::operation:
            writeOperation(node, how, sequence);
            break;
        case Node::block:
            break;
        }
        write(std::move(sequence));
    }

    std::string numberText(Handle handle, How how) const {
        const boxarith::Reals value = model.number(handle);
        const Type type = model[handle].type;
        if (type == Type::boolean) return value.low != 0 ? "true" : "false";
        const std::string low = textOf(value.low, type == Type::real);
        // A negative operand needs parentheses because `^` binds tighter than the minus: -2
        // squared has to be `(-2) ^ 2`, while `-2 ^ 2` reads as -4.
        if (value.fixed()) return how == operand && value.low < 0 ? "(" + low + ")" : low;
        return "(" + low + ".." + textOf(value.high, type == Type::real) + ")";
    }

    void writeAggregate(const Node& node, std::vector<Part>& sequence) {
        std::string word = nameOfOperation(node.code);
        if (node.code == codeAnd) word = "all";
        if (node.code == codeOr) word = "exists";
        if (node.code == codeOf(Operation::plus)) word = "sum";
        if (node.code == codeOf(Operation::times)) word = "prod";
        if (node.arguments.size() < 4) return;
        // The outer parentheses end the reach of the aggregate. Without them, `all` would also
        // take in what follows, and `sum` the factors behind it.
        sequence = {{"(" + word + " (" + nameOf(node.arguments[0]) + " in "},
                    {"", node.arguments[1], operand},
                    {".."},
                    {"", node.arguments[3], operand},
                    {") "}};
        for (const Handle part : model[node.body].arguments) sequence.push_back({"", part, operand});
        sequence.push_back({")"});
    }

    void writeOperation(const Node& node, How how, std::vector<Part>& sequence) {
        const std::string sign = nameOfOperation(node.code);
        // This relies on the order of the operations: each code from `absolute` on is written as a
        // function with its arguments in parentheses. An operator added behind it would be written
        // that way too.
        const bool function = node.code == codeOf(Operation::positive) || node.code == codeOf(Operation::minimum) ||
                              node.code == codeOf(Operation::maximum) || node.code >= codeOf(Operation::absolute);
        if (node.code == codeGather || function) {
            sequence.push_back({node.code == codeGather ? "{" : sign + "("});
            list(sequence, node.arguments);
            sequence.push_back({node.code == codeGather ? "}" : ")"});
            return;
        }
        if (how == operand) sequence.push_back({"("});
        if (node.arguments.size() == 1) {
            sequence.push_back({sign == "not" ? "not " : sign});
        } else {
            // A range is written without blanks, as `1..5`, other operators with one on each side.
            // The last argument follows below for both forms, being the only one of a unary
            // operation.
            sequence.push_back({"", node.arguments[0], operand});
            sequence.push_back({node.code == codeRange ? sign : " " + sign + " "});
        }
        sequence.push_back({"", node.arguments.back(), operand});
        if (how == operand) sequence.push_back({")"});
    }

    const Model& model;
    std::ostream& stream;
    std::unordered_map<Handle, std::vector<Handle>> locals; // by scope
    std::vector<Part> parts;
};

} // namespace

void print(const Model& model, std::ostream& stream) { Printer(model, stream).run(); }

} // namespace interval
