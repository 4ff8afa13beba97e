/*
 * Ties one project to its parameters, texts, number format, ranges and listeners. Many of the
 * short methods only hand a request on: questions about ranges go to TQXRanges, and the handling
 * of listeners goes to the notification manager. The lock count, the abort procedure, the loading
 * flag and the holder of news are atomic, so that threads can set and read them without a mutex.
 * Two small scope classes switch a state on in their constructor and off in their destructor, so
 * it also ends when an exception passes through.
 */
#pragma once

#include "scheduler/base/TIValueFormat.h"
#include "scheduler/base/TNotification.h"
#include "scheduler/model/IQXSession.h"
#include "scheduler/model/TQXParam.h"
#include "scheduler/model/model.h"
#include "scheduler/session/TQXRanges.h"

#include <array>
#include <atomic>
#include <map>
#include <memory>
#include <thread>
#include <tuple>
#include <vector>

class EngineModel;
class TQXProvider;

// One open project with everything that windows ask for beside the model itself.
//
// TQXSession.cpp makes, loads and saves it and delivers notifications; names.cpp keeps names valid and unique;
// calculation.cpp lets the engine work on the project, and conflict.cpp tells why it has no schedule; texts.cpp keeps
// the users' texts in step with the names in them; copy.cpp takes over objects of another project.
class TQXSession : public IQXSession {
public:
    TQXSession(TQXProvider& provider, const IQXParams& params);
    ~TQXSession() override;
    // A copy would give the same project back a second time in its destructor, and its ranges
    // would still refer to the first session.
    TQXSession(const TQXSession&) = delete;
    TQXSession& operator=(const TQXSession&) = delete;

    const IQXProvider& getProvider() const override;
    IQXProvider& getProvider() override;
    const IQXParams& getParams() const override { return params; }
    IQXParams& getParams() override { return params; }
    const IQXProject& getProject() const override { return *project; }
    IQXProject& getProject() override { return *project; }

    void calculateResourceRanges(bool on) override { ranges.calculate(TQXRanges::resources, on); }
    bool isCalculatedResourceRanges() const override { return ranges.isCalculated(TQXRanges::resources); }
    // Calculates nothing by itself: it counts as a change of the project, so ranges of all three
    // kinds are made anew when next asked for.
    void fillResourceRanges() override { ranges.projectChanged(); }
    // A null solution asks for the project as it stands.
    const IQXResourceRanges* getResourceRanges(const IQXResource& resource,
                                               const IQXSolution* solution) const override {
        return ranges.get(resource, solution);
    }
    void calculateDiscreteRanges(bool on) override { ranges.calculate(TQXRanges::discretes, on); }
    bool isCalculatedDiscreteRanges() const override { return ranges.isCalculated(TQXRanges::discretes); }
    const IQXDiscreteRanges* getDiscreteRanges(const IQXDiscrete& discrete,
                                               const IQXSolution* solution) const override {
        return ranges.get(discrete, solution);
    }
    void calculatePoolRanges(bool on) override { ranges.calculate(TQXRanges::pools, on); }
    bool isCalculatedPoolRanges() const override { return ranges.isCalculated(TQXRanges::pools); }
    const IQXPoolRanges* getPoolRanges(const IQXResourcePool& pool) const override { return ranges.get(pool); }

    int registerNotification(TQXNotificationProc callback, void* data, bool included) override;
    void unregisterNotification(int id) override { notifications.unregisterHandler(id); }
    void sendNotification(const IQXObject* object, TQXActionType action, const IQXObject* other) override;
    void lockNotifications(int id) override { notifications.lock(id); }
    void unlockNotifications(int id) override { notifications.unlock(id); }
    void checkNotifications(int id) override { notifications.check(id); }
    void enableNotifications(int id) override { notifications.enable(id); }
    void disableNotifications(int id) override { notifications.disable(id); }
    void flushNotifications(int id) override { notifications.flush(id); }
    // One count serves all lock types, so a lock of one type shows as a lock of any other.
    bool isLocked(TQXLockType) override { return lockCount > 0; }
    // Does not wait: it counts and returns, so several locks can be held at once, and each needs
    // its own unlock.
    void lock(TQXLockType, TQXLockWait) override { ++lockCount; }
    void unlock(TQXLockType) override;
    // Gives back the procedure that was set before, so that a caller can restore it; the exchange
    // makes reading and setting one step.
    TQXAbortProc* setAbortProc(TQXAbortProc* proc) override { return abortProc.exchange(proc); }
    TQXAbortProc* getAbortProc() const override { return abortProc; }

    // Takes any text. With an empty name there is no session file: load keeps the parameters as
    // they are, and save stores just the project.
    bool setName(const dstring& text) override {
        name = text;
        return true;
    }
    const dstring& getName() const override { return name; }
    bool load() override;
    bool save() override;
    bool isLoading() const override { return loading; }

    // Sweeps over time begin at the negative of this number and end at it. Amounts in
    // TQXRanges.cpp are clamped to the same bound.
    int getIntInf() const override { return 2147483646; }
    double getRealInf() const override { return 1e307; }
    const TIValueFormat& getFormat() const override { return format; }
    TIValueFormat& getFormat() override { return format; }
    // The type serves as an index without a check, so it must be below objectTypeCount.
    const dstring& getObjectTypeString(TQXObjectType type) const override { return typeTexts[type]; }
    const dstring& getActionTypeString(TQXActionType action) const override { return actionTexts[action]; }

    void getNextName(dstring& out, TQXObjectType type, const IQXObject* scope) override;
    void setNextName(TQXObjectType type, const dstring& text) override;
    void findNextName(dstring& out, TQXObjectType type, const dstring& proposal, const IQXObject* scope) const override;
    bool checkName(TQXObjectType type, const dstring& text, const IQXObject* scope) const override;
    const dstring& getRefinedName() const override { return refinedName; }

    bool parseModel(IQXStatement& statement, const dstring& text) override;
    void unparseModel(const IQXStatement& statement, dstring& text) override;
    bool calculate() override;
    bool findSolutions(bool exact) override;
    void chooseSolution(IQXSolution& solution) override;
    IQXSession& createSolution(const IQXSolution& solution) override;
    bool copyFrom(const IQXSession& source) override;
    bool appendFrom(const IQXSession& source, IQXJob* target) override;
    const TQXOutcome& getOutcome() const override { return outcome; }
    void setPreviews(bool on) override { previews = on; }
    std::vector<const IQXObject*> findConflict(bool exact) override;
    void followName(const IQXComponent& component, const dstring& before) override;

private:
    // Keeps back what this thread reports, until the end of the scope.
    class HeldNotifications {
    public:
        explicit HeldNotifications(TQXSession& session);
        ~HeldNotifications();

    private:
        TQXSession& session;
    };

    // While one lives, names that are taken are replaced by free ones.
    class Loading {
    public:
        // The numbers are kept by scope, a pointer to an object that may be gone since an earlier
        // loading, so they are cleared first.
        explicit Loading(TQXSession& session) : session(session) {
            session.takenNumbers.clear();
            session.loading = true;
        }
        ~Loading() { session.loading = false; }

    private:
        TQXSession& session;
    };

    // Numbers that names with the same beginning have, without a gap.
    struct TakenNumbers {
        // The first number is in and the end is out: 3 and 6 stand for 3, 4 and 5, and the initial
        // 0 and 0 for none.
        unsigned first = 0, end = 0;
        bool has(unsigned number) const { return first <= number && number < end; }
    };

    void copyProject(const IQXProject& other, const IQXSolution* only); // null: with all its solutions
    IQXSolution& storeSolution(EngineModel& model, bool refined, const char* name = nullptr);
    TQXOutcome::End findSchedules(EngineModel& model);
    void initTexts();
    bool loadParams();
    dstring findFreeName(const dstring& candidate, TQXObjectType type, const IQXObject* scope) const;

    dstring name;
    TQXParams params;
    // Must outlive the session, whose destructor still calls it.
    TQXProvider& provider;
    TIValueFormat format;
    std::array<dstring, objectTypeCount> typeTexts;
    std::array<dstring, actionTypeCount> actionTexts;
    std::array<dstring, objectTypeCount> namePrefixes;
    std::array<int, objectTypeCount> nameCounters{};
    mutable std::map<std::tuple<TQXObjectType, const IQXObject*, dstring>, TakenNumbers> takenNumbers; // while it loads
    dstring refinedName;
    TNotificationManager notifications;
    // A default id belongs to no running thread and means that nobody holds news back.
    std::atomic<std::thread::id> holder;
    // Only the thread named in holder appends here, and its news is later sent in the order in
    // which it came.
    std::vector<std::unique_ptr<TNotification>> held;
    std::atomic<int> lockCount = 0;
    std::atomic<TQXAbortProc*> abortProc = nullptr;
    bool previews = false;
    TQXOutcome outcome;
    std::atomic<bool> loading = false;
    // Stores just a reference to this session at first and looks at the project when asked, so it
    // can be made before the project exists.
    TQXRanges ranges{*this};
    // Null until the body of the constructor has had it created.
    IQXProject* project = nullptr;
};
