#pragma once

#include "scheduler/engine/IQXEObject.h"

class IQXEScheduler;

// A value that the scheduler searches for. The setters state what is known of it beforehand; the getters tell what is
// still possible, after a solution what that solution says. Operations that don't fit the variable's kind do nothing.
class IQXEVariable : public virtual IQXEObject {
public:
    virtual void SetValue(unsigned truth) = 0; // a TIBool: 0 false, 1 true, 2 open, 3 contradictory
    virtual void SetValue(double value) = 0;
    virtual void SetValue(double low, double high) = 0;
    virtual void SetValue(int value) = 0;
    virtual void SetValue(int low, int high) = 0;
    virtual void GetValue(unsigned& truth) = 0;
    virtual void GetValue(int& low, int& high) = 0;
    virtual void GetValue(double& low, double& high) = 0;
};

class IQXEBoolVariable : public virtual IQXEVariable {
public:
    static IQXEBoolVariable& create(const char* name, IQXEScheduler* scheduler);
};

class IQXEIntVariable : public virtual IQXEVariable {
public:
    static IQXEIntVariable& create(const char* name, IQXEScheduler* scheduler);
};

class IQXERealVariable : public virtual IQXEVariable {
public:
    static IQXERealVariable& create(const char* name, IQXEScheduler* scheduler);
};

class IQXEIntConstant : public virtual IQXEIntVariable {
public:
    static IQXEIntConstant& create(int value, IQXEScheduler* scheduler);
};

class IQXERealConstant : public virtual IQXERealVariable {
public:
    static IQXERealConstant& create(double value, IQXEScheduler* scheduler);
};
