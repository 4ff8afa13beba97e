#pragma once
// The desktop's session manager, as far as a program that is asked to end can tell. It runs in a process of its own,
// and a program that starts afterwards registers with it.

#include <string>

class SessionManager {
public:
    SessionManager();
    ~SessionManager();
    SessionManager(const SessionManager&) = delete;
    SessionManager& operator=(const SessionManager&) = delete;

    // Asks every program to save; true when all agree to end. Takes its time, so ask from another thread.
    bool askToLogOff();
    void endPrograms();

private:
    int child, toChild, fromChild;
};
