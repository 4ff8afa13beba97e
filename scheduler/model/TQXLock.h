/*
 * Locks the session on construction and unlocks the same type on destruction, so exceptions
 * release it too; a copy would unlock twice.
 */
#pragma once

#include "scheduler/model/IQXSession.h"

// A session's lock for a scope.
class TQXLock {
public:
    TQXLock(IQXSession& session, TQXLockType type, TQXLockWait wait) : session(session), type(type) {
        session.lock(type, wait);
    }
    ~TQXLock() { session.unlock(type); }
    TQXLock(const TQXLock&) = delete;
    TQXLock& operator=(const TQXLock&) = delete;

private:
    IQXSession& session;
    TQXLockType type;
};
