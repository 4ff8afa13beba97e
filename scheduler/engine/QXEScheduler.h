#pragma once

#include "scheduler/engine/IQXEScheduler.h"
#include "scheduler/engine/QXEDiscreteResource.h"
#include "scheduler/engine/QXEGoal.h"
#include "scheduler/engine/QXEJob.h"
#include "scheduler/engine/QXEQuantityResource.h"
#include "scheduler/engine/QXEResource.h"
#include "scheduler/engine/QXEResourcePool.h"
#include "scheduler/engine/TaskOrders.h"

#include <chrono>
#include <utility>

class SolutionSearch;

// Owns everything of one calculation: the objects, the solver's model that they generate, and the search on it.
class QXEScheduler final : public QXENamedObject, public virtual IQXEScheduler {
public:
    explicit QXEScheduler(const char* name);
    ~QXEScheduler() override;

    IQXEJobClass* QXIGetStandardJobClass() override { return jobClass_; }
    IQXEResourceClass* QXIGetStandardResourceClass() override { return resourceClass_; }
    IQXEDiscreteResourceClass* QXIGetStandardDiscreteResourceClass() override { return discreteClass_; }
    IQXEQuantityResourceClass* QXIGetStandardQuantityResourceClass() override { return quantityClass_; }
    void Print(std::ostream& stream) override;
    double GetRealInf() const override { return env_->real_infinity; }
    double GetRealEps() const override { return env_->accuracy; }
    void SetRealEps(double accuracy) override { boxarith::set_accuracy(env_, accuracy); }
    int GetIntInf() const override { return env_->int_infinity; }
    int GetIntBound() const override { return env_->int_bound; }
    double GetRealBound() const override { return env_->real_bound; }
    void SetSolutionOption(SolutionOption option) override { option_ = option; }
    void SetOptStrategy(unsigned) override {} // all lead to the same optimum, and one search finds it fastest
    void HeuristicsOn(unsigned bits) override { heuristics_ |= bits; }
    void HeuristicsOff(unsigned bits) override { heuristics_ &= ~bits; }
    unsigned GetHeuristicsSet() override { return heuristics_; }
    IQXEJob* QXIGetMainJob() override { return mainJob_; }
    int GenerateVariables() override;
    void AddFHC(const char* text) override { TryFHC(text, nullptr, nullptr); }
    int CheckFHC(const char* text) override;
    int PreGenerate() override;
    int Generate() override;
    int PostGenerate() override;
    int Calculate() override;
    void GetCurrentSolution() override;
    bool GetBestSoFarSolution() override;
    SolutionState SkipToNextSolution() override;
    int GetChoicePoints() override;
    void SetAbortProc(TQXAbortProc* abortProc) override;
    bool HasBestSoFarSolution() const override;
    std::string GetRefusal() const override { return Refusal(); }
    std::string TryFHC(const char* text, IQXEStruct* owner, const char* name) override;

    QXEJobClass* GetJobClass() const { return jobClass_; }
    QXEResourceClass* GetResourceClass() const { return resourceClass_; }
    QXEDiscreteResourceClass* GetDiscreteClass() const { return discreteClass_; }
    QXEQuantityResourceClass* GetQuantityClass() const { return quantityClass_; }
    QXEJob* GetMainJob() const { return mainJob_; }

    // The register. What is made between the beginning of PreGenerate and the end of PostGenerate goes with the next
    // one.
    unsigned Register(QXEObject* object); // answers its number
    QXEObject* Find(unsigned id) const { return id - 1 < objects_.size() ? objects_[id - 1] : nullptr; }
    void Deregister(unsigned id) {
        objects_[id - 1] = nullptr;
        NoteChange();
    }
    // Objects or what they have to do with each other: until it is generated anew, no search can begin or go on.
    void NoteChange() { isGenerated_ = false; }
    bool IsClosing() const { return closing_; }

    // What takes part in the model.
    std::vector<QXEVariable*> variables;
    std::vector<QXEConstraint*> constraints;
    std::vector<QXEGoal*> goals;
    std::vector<QXEJob*> jobs;
    std::vector<QXEJobPool*> jobPools;
    std::vector<QXEResource*> resources;
    std::vector<QXEResourcePool*> pools;
    std::vector<QXEDiscreteResource*> discretes;
    std::vector<QXEQuantityResource*> quantities;

    unsigned GetUir() const { return uir_; } // 0: no model
    const boxarith::env* GetEnv() const { return env_; }
    bool RunAbortProc() const; // true: stop

    // The solution that variables show, and its number; null: they show what was stated.
    uir_table* Shown() const { return shown_; }
    unsigned ShownNumber() const { return shownNumber_; }

    // Tasks that the model keeps apart: a narrowed solution tells their order.
    void AddMachine(std::function<TaskOrders::Machine()> machine) { orders_.Add(std::move(machine)); }

    // Reads a text into the solver's model and answers what it has against it. The first lines may be our own: the user
    // never sees them. Check posts the refusal as the last error.
    std::string Parse(const std::string& text, int ownLines = 0);
    int Check(const std::string& text, int ownLines = 0);

private:
    std::vector<QXEObject*> objects_; // by number - 1; null: deleted
    struct {
        std::size_t begin = 0, end = 0;
    } made_; // places of what the last generation made
    bool generating_ = false;
    bool isGenerated_ = false; // as all of it is now
    bool closing_ = false;
    boxarith::env* env_;
    unsigned uir_ = 0;
    std::unique_ptr<SolutionSearch> search_;
    uir_table* shown_ = nullptr;
    unsigned shownNumber_ = 0;
    std::vector<unsigned> objectives_; // handles of what the goals make small, in their order
    unsigned nothing_ = 0;             // a variable that is 0: the objective of models without goals
    TaskOrders orders_;

    SolutionOption option_ = soExact;
    unsigned heuristics_ = 0;
    TQXAbortProc* abortProc_ = nullptr;
    std::chrono::steady_clock::time_point patience_; // until then nothing stops
    mutable bool wasStopped_ = false;                // since a search asked last

    QXEJobClass* jobClass_ = nullptr;
    QXEResourceClass* resourceClass_ = nullptr;
    QXEDiscreteResourceClass* discreteClass_ = nullptr;
    QXEQuantityResourceClass* quantityClass_ = nullptr;
    QXEJob* mainJob_ = nullptr;

    void ResetModel();
    void CloseModel();
    int EndGeneration(int answer = 0); // the same answer
    bool Unfold();
    std::string Refusal(int ownLines = 0) const;
    void Show(uir_table* table);
    std::unique_ptr<SolutionSearch> MakeSearch();
};

// Takes an item from a list that mostly loses its last ones.
template <class T>
void RemoveLast(std::vector<T*>& list, const T* item) {
    for (std::size_t i = list.size(); i-- > 0;)
        if (list[i] == item) {
            list.erase(list.begin() + std::ptrdiff_t(i));
            return;
        }
}

// From the interface that a program holds to the object inside; null stays null.
template <class Inside, class Interface>
Inside* Unwrap(Interface* object) {
    return object ? dynamic_cast<Inside*>(object) : nullptr;
}
