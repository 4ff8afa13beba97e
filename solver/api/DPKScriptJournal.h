#pragma once
// Writes the calls on a context as a C++ program that repeats them: a user's problem becomes a case that can be run.
//
// The environment variable DPK_SCR turns it on with the value TRUE; the program is dpk_scr.cpp in the folder that TEMP
// names. Each statement reaches the file at once, so that it is there when the program stops. Of several contexts the
// one made last keeps its journal.

#include "solver/api/DPKPublicAPI.h"

#include <fstream>
#include <span>
#include <string>

class DPKScriptJournal {
public:
    // A handle as an argument; other unsigned numbers are written as they are.
    struct Object {
        DPKHandle handle;
    };

    // A point or a direction: two reals without a count.
    struct Pair {
        const double* first;
    };
    // A place and the direction there.
    struct Frame {
        const double *location, *direction;
    };

    DPKScriptJournal(double linearTolerance, double angularTolerance);
    ~DPKScriptJournal();

    // "name(ctx, arguments...);" with arrays declared before it.
    template <typename... Arguments>
    void Call(const char* name, const Arguments&... arguments) {
        if (file_.is_open()) Write(Statement(name, arguments...));
    }
    // The same with the handle that the call answered: "_[3]=name(ctx, ...);"
    template <typename... Arguments>
    DPKHandle Create(DPKHandle created, const char* name, const Arguments&... arguments) {
        if (file_.is_open()) Write(Text(Object{created}) + '=' + Statement(name, arguments...));
        return created;
    }

private:
    template <typename... Arguments>
    std::string Statement(const char* name, const Arguments&... arguments) {
        std::string statement = std::string(name) + "(ctx";
        ((statement += ", " + Text(arguments)), ...);
        return statement + ");";
    }

    static std::string Text(double value);
    static std::string Text(uint32_t value) { return std::to_string(value); }
    static std::string Text(int32_t value) { return std::to_string(value); }
    static std::string Text(Object object) { return "_[" + std::to_string(object.handle) + ']'; }
    // The count and the name of the array, which is declared here; "0, 0" for an empty one.
    std::string Text(std::span<const DPKHandle> handles);
    std::string Text(std::span<const int32_t> integers);
    std::string Text(std::span<const double> reals);
    std::string Text(Pair pair);
    std::string Text(Frame frame);

    std::string NextVector() { return "vect_" + std::to_string(++vectors_); }
    template <typename Item, typename ItemText>
    std::string Declare(const char* type, const std::string& name, std::span<const Item> items, ItemText text);
    std::string DeclarePair(const std::string& name, const double* first);
    void Write(const std::string& statement);

    std::ofstream file_;
    int vectors_ = 0;
};
