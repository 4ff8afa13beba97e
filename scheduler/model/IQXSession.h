#pragma once

#include "scheduler/model/IQXRange.h"
#include "scheduler/model/TQXOutcome.h"
#include "scheduler/model/types.h"

class IQXProvider;
struct TIValueFormat;
class TQXAbortProc;

// Told of every change of the model. Without another object, other is null and its type 0.
using TQXNotificationProc = void (*)(TQXActionType action, const IQXObject* object, TQXObjectType type,
                                     const IQXObject* other, TQXObjectType otherType, void* data);

// The session's lock only counts; what is locked and whether to wait is for the reader of the call.
enum TQXLockType : int { ltRead = 0, ltWrite = 1 };
enum TQXLockWait : int { lwNoWait = 0, lwWait = 1 };

// One project opened through one data provider: what windows, the model and the providers reach it through. Libraries
// that were built apart call an operation by its place, so new ones come last.
class IQXSession {
public:
    virtual ~IQXSession() = default;

    virtual const IQXProvider& getProvider() const = 0;
    virtual IQXProvider& getProvider() = 0;
    virtual const IQXParams& getParams() const = 0;
    virtual IQXParams& getParams() = 0;
    virtual const IQXProject& getProject() const = 0;
    virtual IQXProject& getProject() = 0;

    // When resources, discretes and pools are taken, in a solution or, with null, as the project stands. Null when
    // nothing was calculated. What a getter hands out stays as it is until the reader asks again.
    virtual void calculateResourceRanges(bool on) = 0;
    virtual bool isCalculatedResourceRanges() const = 0;
    virtual void fillResourceRanges() = 0;
    virtual const IQXResourceRanges* getResourceRanges(const IQXResource& resource,
                                                       const IQXSolution* solution) const = 0;
    virtual void calculateDiscreteRanges(bool on) = 0;
    virtual bool isCalculatedDiscreteRanges() const = 0;
    virtual const IQXDiscreteRanges* getDiscreteRanges(const IQXDiscrete& discrete,
                                                       const IQXSolution* solution) const = 0;
    virtual void calculatePoolRanges(bool on) = 0;
    virtual bool isCalculatedPoolRanges() const = 0;
    virtual const IQXPoolRanges* getPoolRanges(const IQXResourcePool& pool) const = 0;

    // Handlers are known by the id that registering answers; -1 means all that were registered to be included. A locked
    // handler's notifications wait until they are checked or it is unlocked; a disabled one gets none.
    virtual int registerNotification(TQXNotificationProc callback, void* data, bool included) = 0;
    virtual void unregisterNotification(int id) = 0;
    virtual void sendNotification(const IQXObject* object, TQXActionType action, const IQXObject* other) = 0;
    virtual void lockNotifications(int id) = 0;
    virtual void unlockNotifications(int id) = 0;
    virtual void checkNotifications(int id) = 0;
    virtual void enableNotifications(int id) = 0;
    virtual void disableNotifications(int id) = 0;
    virtual void flushNotifications(int id) = 0;

    virtual bool isLocked(TQXLockType type) = 0;
    virtual void lock(TQXLockType type, TQXLockWait wait) = 0;
    virtual void unlock(TQXLockType type) = 0;

    // Asked between the steps of a search whether to stop; answers the procedure set before.
    virtual TQXAbortProc* setAbortProc(TQXAbortProc* proc) = 0;
    virtual TQXAbortProc* getAbortProc() const = 0;

    // The name is the path of the session file. A failed load or save leaves the last error set.
    virtual bool setName(const dstring& name) = 0;
    virtual const dstring& getName() const = 0;
    virtual bool load() = 0;
    virtual bool save() = 0;
    virtual bool isLoading() const = 0;

    // What stands for an open bound in the values of the project, and how values are written.
    virtual int getIntInf() const = 0;
    virtual double getRealInf() const = 0;
    virtual const TIValueFormat& getFormat() const = 0;
    virtual TIValueFormat& getFormat() = 0;
    virtual const dstring& getObjectTypeString(TQXObjectType type) const = 0;
    virtual const dstring& getActionTypeString(TQXActionType action) const = 0;

    // Names of model objects: the next generated one; generated names that follow the given one; the nearest valid and
    // free variant of a proposal; whether a name will do, with the last error set when not. The scope is the owner of
    // the object that is to be named, null for none.
    virtual void getNextName(dstring& name, TQXObjectType type, const IQXObject* scope) = 0;
    virtual void setNextName(TQXObjectType type, const dstring& name) = 0;
    virtual void findNextName(dstring& name, TQXObjectType type, const dstring& proposal,
                              const IQXObject* scope) const = 0;
    virtual bool checkName(TQXObjectType type, const dstring& name, const IQXObject* scope) const = 0;
    virtual const dstring& getRefinedName() const = 0;

    // Between the text that the user reads and the form that is stored in a statement.
    virtual bool parseModel(IQXStatement& statement, const dstring& text) = 0;
    virtual void unparseModel(const IQXStatement& statement, dstring& text) = 0;

    // Both replace the project's solutions: by the refined values, and by these and schedules. False: there is none, or
    // nothing to search for.
    virtual bool calculate() = 0;
    virtual bool findSolutions(bool exact) = 0;
    virtual void chooseSolution(IQXSolution& solution) = 0;
    virtual IQXSession& createSolution(const IQXSolution& solution) = 0;

    virtual bool copyFrom(const IQXSession& source) = 0;
    virtual bool appendFrom(const IQXSession& source, IQXJob* target) = 0;

    // How the last calculation ended.
    virtual const TQXOutcome& getOutcome() const = 0;
    // From now on a search that takes longer stores the best schedule that it has by then as a preview. That stays
    // until the caller destroys it: windows may show it.
    virtual void setPreviews(bool on) = 0;
    // Of a contradictory project: constraints, and objects with their values and the jobs that use them, that can't
    // hold together, though any fewer of them could. There are more when it would take long to find the fewest.
    virtual std::vector<const IQXObject*> findConflict(bool exact) = 0;

    // The project's texts follow: a component of it got its present name in place of another.
    virtual void followName(const IQXComponent& component, const dstring& before) = 0;
};
