#pragma once
#include "interval/boxarith/Box.h"
#include "interval/solver/search/Problem.h"
#include "interval/solver/search/Search.h"
#include "interval/solver/solver.h"
#include <utility>

// The methods that programs run on a model. All work on the model's current value table: what a program writes there
// between two runs counts, and each run leaves its result there.
namespace interval {

class Method {
public:
    virtual ~Method() = default;

    void setModel(unsigned model) { this->model = model; }
    void setEnvironment(const boxarith::env* e) { environment = e; }
    virtual void setParameter(unsigned /*parameter*/, const void* /*value*/) {}
    virtual void setAttribute(unsigned /*attribute*/, int /*value*/) {}
    bool inconsistent() const { return contradicted; }

    virtual int init() = 0;
    virtual int run() = 0;
    virtual void restart() = 0;
    virtual uir_table* takeSolution() { return nullptr; }
    virtual bool offer(uir_table& /*solution*/) { return false; }
    virtual int lowerBound() const { return 0; }
    virtual int workOfLastRun() const { return 0; } // in units of param_work
    virtual bool settled() const { return false; }

protected:
    unsigned model = 0;
    const boxarith::env* environment = nullptr;
    bool contradicted = false;

    double accuracy() const { return environment ? environment->accuracy : 1e-4; }
    bool exact(const Core& core, Variable x) const { return isExact(core, x, accuracy()); }

    // Brings the core to the box and runs all rules. False: the box contradicts them.
    static bool narrow(Core& core, const std::vector<Given>& box);
};

// Narrows the current values by all rules.
class Propagation final : public Method {
public:
    int init() override;
    int run() override;
    void restart() override; // values written since the last run stay, all others return to the root
    bool settled() const override { return hasSettled; }

private:
    bool hasSettled = false;
};

// Splits one variable a run, depth first. After a solution or a dead end the next run takes the nearest open branch.
class Bisection final : public Method {
public:
    void setParameter(unsigned parameter, const void* value) override;
    void setAttribute(unsigned attribute, int value) override;
    int init() override;
    int run() override;
    void restart() override; // to the values at `init`

private:
    struct Branch {
        std::vector<Given> box;
        Literal otherHalf;
    };

    std::vector<unsigned> chosen; // handles of the variables to make exact; none: all
    std::vector<Variable> asked;
    Variable firstResult = 1; // variables from here on are results of terms
    std::vector<Given> root;
    std::vector<Branch> open;
    Variable next = -1;
    bool upperFirst = false, stepwise = false;
    bool leaveBranch = false;

    int step(Problem& problem, Core& core);
    Literal firstHalf(const Core& core) const;
};

// The best solution in the first run, another as good in each further one.
class BranchAndBound final : public Method {
public:
    ~BranchAndBound() override;
    void setParameter(unsigned parameter, const void* value) override;
    int init() override;
    int run() override;
    void restart() override;
    uir_table* takeSolution() override { return std::exchange(solution, nullptr); }
    bool offer(uir_table& solution) override;
    int lowerBound() const override;
    int workOfLastRun() const override { return lastWork; }

private:
    unsigned objective = 0;
    long workOfRun = Search::unlimited;
    int lastWork = 0;
    int ceiling = std::numeric_limits<int>::max();
    bool tellsBounds = true; // the objective is whole: its bounds can be told, and limited from outside
    long solutionsSeen = 0;
    std::vector<unsigned> chosen;
    SearchOptions options;
    std::unique_ptr<Search> search;
    unsigned unfoldings = 0;
    uir_table* solution = nullptr;
};

} // namespace interval
