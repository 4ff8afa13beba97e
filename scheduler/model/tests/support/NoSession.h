/*
 * Answers the calls of a session so that a derived one overrides only what its test needs.
 * Questions about state get a quiet answer that stands for nothing there, while calls that would
 * do work or hand out an object end in one helper that throws. A test thus stops at the first call
 * it did not provide for, instead of going on with a made-up result.
 */
#pragma once

#include "scheduler/model/model.h"

#include <stdexcept>

// What a project never asks of its session: there are no ranges, locks or conflicts, and everything else throws. A
// test's session derives from it and does the rest.
class NoSession : public IQXSession {
public:
    const IQXProvider& getProvider() const override { return missing<const IQXProvider&>(); }
    IQXProvider& getProvider() override { return missing<IQXProvider&>(); }
    void calculateResourceRanges(bool) override { missing<void>(); }
    bool isCalculatedResourceRanges() const override { return false; }
    void fillResourceRanges() override { missing<void>(); }
    // Null agrees with isCalculatedResourceRanges being false: there are no ranges to hand out,
    // and asking for them to be calculated throws.
    const IQXResourceRanges* getResourceRanges(const IQXResource&, const IQXSolution*) const override {
        return nullptr;
    }
    void calculateDiscreteRanges(bool) override { missing<void>(); }
    bool isCalculatedDiscreteRanges() const override { return false; }
    const IQXDiscreteRanges* getDiscreteRanges(const IQXDiscrete&, const IQXSolution*) const override {
        return nullptr;
    }
    void calculatePoolRanges(bool) override { missing<void>(); }
    bool isCalculatedPoolRanges() const override { return false; }
    const IQXPoolRanges* getPoolRanges(const IQXResourcePool&) const override { return nullptr; }
    int registerNotification(TQXNotificationProc, void*, bool) override { return missing<int>(); }
    void unregisterNotification(int) override { missing<void>(); }
    void lockNotifications(int) override { missing<void>(); }
    void unlockNotifications(int) override { missing<void>(); }
    void checkNotifications(int) override { missing<void>(); }
    void enableNotifications(int) override { missing<void>(); }
    void disableNotifications(int) override { missing<void>(); }
    void flushNotifications(int) override { missing<void>(); }
    // Code that only asks about a lock goes on as if none were held, whereas taking or releasing
    // one throws.
    bool isLocked(TQXLockType) override { return false; }
    void lock(TQXLockType, TQXLockWait) override { missing<void>(); }
    void unlock(TQXLockType) override { missing<void>(); }
    const dstring& getObjectTypeString(TQXObjectType) const override { return missing<const dstring&>(); }
    const dstring& getActionTypeString(TQXActionType) const override { return missing<const dstring&>(); }
    void setNextName(TQXObjectType, const dstring&) override { missing<void>(); }
    bool parseModel(IQXStatement&, const dstring&) override { return missing<bool>(); }
    void unparseModel(const IQXStatement&, dstring&) override { missing<void>(); }
    bool calculate() override { return missing<bool>(); }
    bool findSolutions(bool) override { return missing<bool>(); }
    void chooseSolution(IQXSolution&) override { missing<void>(); }
    IQXSession& createSolution(const IQXSolution&) override { return missing<IQXSession&>(); }
    bool copyFrom(const IQXSession&) override { return missing<bool>(); }
    bool appendFrom(const IQXSession&, IQXJob*) override { return missing<bool>(); }
    const TQXOutcome& getOutcome() const override { return missing<const TQXOutcome&>(); }
    void setPreviews(bool) override { missing<void>(); }
    // An empty list means that no object is in conflict, so a caller can walk it without a special
    // case.
    std::vector<const IQXObject*> findConflict(bool) override { return {}; }
    // Does nothing and does not throw, so a project may report a name here without the test having
    // to provide for it.
    void followName(const IQXComponent&, const dstring&) override {}

private:
    // The return type is a parameter so that one helper serves references, values and void alike.
    // No object has to exist for a reference to be returned, because the throw comes first.
    template <class T>
    static T missing() {
        throw std::logic_error("this session does not do that");
    }
};
