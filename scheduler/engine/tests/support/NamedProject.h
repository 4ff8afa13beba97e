/*
 * Builds a scheduler project object by object for tests, and remembers what it made under names so
 * that parsed texts can refer to it. The creation methods fill the inherited map, and read()
 * passes this very object to the parser as its finder. Then findSolution(), solutions() or
 * shortest() run calculate() themselves before they step through solutions. After each step
 * GetCurrentSolution() comes before values are read, and valueOf() relies on that.
 */
#pragma once

#include "scheduler/engine/tests/support/ObjectNames.h"

#include <gtest/gtest.h>

#include <set>
#include <string>
#include <vector>

// A project whose objects the texts call by their names.
class NamedProject : public ObjectNames {
public:
    // It exists before the constructor's body runs, which already needs it. A copy would refer to
    // the same scheduler and both destructors would destroy it, so pass the project by reference.
    IQXEScheduler& s = IQXEScheduler::create("Project");
    explicit NamedProject(int horizon = 0) { s.QXIGetMainJob()->SetFinishValue(0, horizon); }
    ~NamedProject() { IQXEScheduler::destroy(s); }

    IQXEIntVariable& integer(const std::string& name, int low, int high) {
        IQXEIntVariable& made = IQXEIntVariable::create(name.c_str(), &s);
        made.SetValue(low, high);
        // A second object of the same name takes the first one's place here: the first is still
        // created in the project, but texts reach the later one.
        names[name] = &made;
        return made;
    }
    IQXERealVariable& real(const std::string& name) {
        IQXERealVariable& made = IQXERealVariable::create(name.c_str(), &s);
        names[name] = &made;
        return made;
    }
    IQXEBoolVariable& boolean(const std::string& name) {
        IQXEBoolVariable& made = IQXEBoolVariable::create(name.c_str(), &s);
        names[name] = &made;
        return made;
    }
    // The caller names Object, while Class is deduced from the pointer, so a null class must still
    // be a typed pointer, as the defaults of job() and resource() are.
    template <class Object, class Class>
    Object& object(const std::string& name, Class* objectClass) {
        Object& made = Object::create(name.c_str(), &s, objectClass);
        names[name] = &made;
        return made;
    }
    IQXEJob& job(const std::string& name, int duration, IQXEJobClass* jobClass = nullptr) {
        auto& made = object<IQXEJob>(name, jobClass);
        made.SetDurationValue(duration);
        return made;
    }
    IQXEResource& resource(const std::string& name, IQXEResourceClass* resourceClass = nullptr) {
        return object<IQXEResource>(name, resourceClass);
    }
    IQXEResourcePool& pool(const std::string& name, std::initializer_list<IQXEResource*> resources) {
        // The pool is created without a name, so the map alone connects it with the word that
        // texts use.
        IQXEResourcePool& made = IQXEResourcePool::create(&s);
        for (const IQXEResource* resource : resources) made.QXIAddResource(*resource);
        names[name] = &made;
        return made;
    }

    PDParseError read(const std::string& text, IQXEObject* target = nullptr) {
        PDParseError error;
        const bool isRead = PDParse(text.c_str(), *this, target ? target : &s, &error);
        // The two ways of telling success must agree. A text that can't be read doesn't fail the
        // test here: the caller gets the error and judges it.
        EXPECT_EQ(isRead, error.code == 0);
        return error;
    }

    bool calculate() {
        // Each step answers nonzero when it fails, and the first such answer keeps the later steps
        // from running.
        if (s.Generate() || s.PostGenerate() || s.Calculate()) return false;
        s.GetCurrentSolution();
        return true;
    }
    bool findSolution() {
        if (!calculate() || s.SkipToNextSolution() != ssFound) return false;
        s.GetCurrentSolution();
        return true;
    }
    // In the current solution.
    static int valueOf(IQXEVariable& variable) {
        int low = 0, high = 0;
        unsigned truth = 0;
        variable.GetValue(low, high);
        // A boolean is read through the unsigned overload, and its truth replaces both ends, so
        // the comparison below holds for it.
        if (dynamic_cast<IQXEBoolVariable*>(&variable)) {
            variable.GetValue(truth);
            low = high = int(truth);
        }
        // A variable that is still open, say 2..5, fails the test here, but the lower end is
        // returned and the test goes on.
        EXPECT_EQ(low, high);
        return low;
    }
    std::vector<std::vector<int>> solutions(const std::vector<IQXEVariable*>& variables) {
        // The set drops solutions that agree in the asked variables and sorts the others, so tests
        // can compare the result whatever order the search took.
        std::set<std::vector<int>> found;
        if (!calculate()) return {};
        // The limit counts different results, not steps: a solution that repeats known values
        // doesn't bring the end nearer.
        while (found.size() < 10'000 && s.SkipToNextSolution() == ssFound) {
            s.GetCurrentSolution();
            std::vector<int> values;
            for (IQXEVariable* variable : variables) values.push_back(valueOf(*variable));
            found.insert(values);
        }
        return {found.begin(), found.end()};
    }

    // The shortest time in which all can be done.
    int shortest() {
        // The goal is created before findSolution() generates the project, and it stays in the
        // project afterwards. An answer of -1 means that nothing was found.
        IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
        if (!findSolution()) return -1;
        int low = 0, high = 0;
        s.QXIGetMainJob()->GetFinishValue(low, high);
        EXPECT_EQ(low, high);
        return low;
    }
};
