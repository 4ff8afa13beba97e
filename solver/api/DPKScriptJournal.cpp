/*
 * Keeps a journal of API use as the source text of a C++ program, if the environment asks for it.
 * The constructor writes the head of main, Write adds statements, and the destructor closes the
 * body. Text turns arguments into source; for arrays it first writes a declaration and returns
 * only what refers to it, so arguments must be turned into text before the statement that uses
 * them is written.
 */
#include "solver/api/DPKScriptJournal.h"

#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string_view>

static constexpr int SignificantDigits = 15;
static constexpr std::size_t ItemsPerLine = 3;

DPKScriptJournal::DPKScriptJournal(double linearTolerance, double angularTolerance) {
    const char* wanted = std::getenv("DPK_SCR");
    // The match is exact: with "true" or "1" the file stays closed, and later writes go nowhere.
    if (!wanted || std::string_view(wanted) != "TRUE") return;
    const char* folder = std::getenv("TEMP");
    const std::string path = std::string(folder ? folder : ".") + "/dpk_scr.cpp";
    std::remove(path.c_str()); // another context may still be writing there
    file_.open(path);
    if (!file_) {
        file_.close();
        return;
    }
    file_ << "#include \"DPKPublicAPI.h\"\n#include \"DPKAuxilary.h\"\n\nint main(){\n  ";
    Write("DPKObjects _;");
    Write("DPKContext ctx = DPKCreateContext(" + Text(linearTolerance) + ", " + Text(angularTolerance) + ");");
}

DPKScriptJournal::~DPKScriptJournal() {
    // The file is open only if the head was written, so the end never stands alone.
    if (file_.is_open()) file_ << "DPKRemoveContext( ctx );\n}\n";
}

// Flushed each time, so that a crash leaves the statements up to then on disk.
void DPKScriptJournal::Write(const std::string& statement) { file_ << statement << "\n  " << std::flush; }

std::string DPKScriptJournal::Text(double value) {
    if (std::isnan(value)) return "NAN";
    if (std::isinf(value)) return value < 0 ? "-INFINITY" : "INFINITY";
    char text[40];
    // to_chars adds no terminating zero; the returned ptr marks the end.
    return {text, std::to_chars(text, text + sizeof text, value, std::chars_format::general, SignificantDigits).ptr};
}

template <typename Item, typename ItemText>
std::string DPKScriptJournal::Declare(const char* type, const std::string& name, std::span<const Item> items,
                                      ItemText text) {
    std::string declaration = type + (' ' + name) + '[' + std::to_string(items.size()) + "]={";
    for (std::size_t i = 0; i < items.size(); ++i) {
        if (i > 0) declaration += ", ";
        // With four items, the fourth begins a new line.
        if (i > 0 && i % ItemsPerLine == 0) declaration += "\n\t";
        declaration += text(items[i]);
    }
    Write(declaration + "};");
    return name;
}

// The name comes as a callable because calling it writes the declaration: an empty list gives "0,
// 0" and declares nothing, as C++ has no arrays of size 0.
template <typename Name>
static std::string WithCount(std::size_t count, Name name) {
    return count == 0 ? "0, 0" : std::to_string(count) + ", " + name();
}

std::string DPKScriptJournal::Text(std::span<const DPKHandle> handles) {
    return WithCount(handles.size(), [&] {
        return Declare("DPKObject", NextVector(), handles, [](DPKHandle handle) { return Text(Object{handle}); });
    });
}

std::string DPKScriptJournal::Text(std::span<const int32_t> integers) {
    return WithCount(integers.size(), [&] {
        return Declare("DPKInt", NextVector(), integers, [](int32_t value) { return Text(value); });
    });
}

std::string DPKScriptJournal::Text(std::span<const double> reals) {
    return WithCount(reals.size(),
                     [&] { return Declare("DPKReal", NextVector(), reals, [](double value) { return Text(value); }); });
}

// Reads two doubles from first on.
std::string DPKScriptJournal::DeclarePair(const std::string& name, const double* first) {
    return Declare("DPKReal", name, std::span<const double>(first, 2), [](double value) { return Text(value); });
}

std::string DPKScriptJournal::Text(Pair pair) { return DeclarePair(NextVector(), pair.first); }

std::string DPKScriptJournal::Text(Frame frame) {
    const std::string name = NextVector();
    // A statement of its own, as operands of + may be evaluated in either order.
    const std::string location = DeclarePair(name + "_1", frame.location);
    return location + ", " + DeclarePair(name + "_2", frame.direction);
}
