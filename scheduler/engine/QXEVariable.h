#pragma once

#include "interval/solver/solver.h"
#include "scheduler/engine/IQXEVariable.h"
#include "scheduler/engine/QXEObject.h"

#include <memory>

// A variable keeps what was stated about it apart from what solutions say: a solution's value is read from its table
// when somebody asks, so reading a solution costs nothing, and the next generation starts from what was stated.
class QXEVariable : public QXENamedObject, public virtual IQXEVariable {
public:
    QXEVariable(const char* name, QXEScheduler* scheduler);
    QXEVariable(const QXEVariable& other);
    ~QXEVariable() override;

    virtual QXEVariable* Clone() const = 0;
    virtual uir_kind Kind() const = 0;
    const char* GetTypeStr() const; // as the solver's notation names the kind

    // The name for free-hand texts. Equal ones are no harm: the model is built by handles.
    void SetSolverName(const std::string& name) { solverName_ = name; }
    std::string GenerateName() const; // only letters, digits and '_'

    virtual int Create(); // declares it in the solver's model, once
    void Init();          // hands over the stated value; the model has to be unfolded
    unsigned GetVarHandle() const { return handle_; }
    virtual bool IsConstant() const { return false; }
    void Abandon() { isAbandoned_ = true; } // the object whose slot it was is gone
    bool IsAbandoned() const { return isAbandoned_; }
    void Reset() override { handle_ = 0; }

    void SetValue(unsigned) override {}
    void SetValue(double) override {}
    void SetValue(double, double) override {}
    void SetValue(int) override {}
    void SetValue(int, int) override {}
    void GetValue(unsigned&) override {}
    void GetValue(int&, int&) override {}
    void GetValue(double&, double&) override {}

protected:
    virtual void Write(uir_value* place) const = 0;

    void Stated(); // a value was set: from now on it is the one that shows
    bool IsStated() const { return stated_; }
    const uir_value* Solved() const; // null: the stated value shows

    unsigned handle_ = 0;

private:
    std::string solverName_;
    bool stated_ = false, isAbandoned_ = false;
    unsigned solution_ = 0; // number of the solution that was the current one when the value was stated
};

class QXEBoolVariable : public QXEVariable, public virtual IQXEBoolVariable {
public:
    QXEBoolVariable(const char* name, QXEScheduler* scheduler) : QXEVariable(name, scheduler) {}

    QXEVariable* Clone() const override { return new QXEBoolVariable(*this); }
    uir_kind Kind() const override { return kind_boolean; }

    using QXEVariable::GetValue;
    using QXEVariable::SetValue;
    void SetValue(unsigned truth) override;
    void GetValue(unsigned& truth) override;

protected:
    void Write(uir_value* place) const override;

private:
    unsigned truth_ = 2;
};

class QXEIntVariable : public QXEVariable, public virtual IQXEIntVariable {
public:
    QXEIntVariable(const char* name, QXEScheduler* scheduler) : QXEVariable(name, scheduler) {}

    QXEVariable* Clone() const override { return new QXEIntVariable(*this); }
    uir_kind Kind() const override { return kind_integer; }
    void Reset() override;

    using QXEVariable::GetValue;
    using QXEVariable::SetValue;
    void SetValue(double value) override { SetValue(value, value); }
    // Without the fractions. Where no int lies between them, the old value stays, with a last error.
    void SetValue(double low, double high) override;
    void SetValue(int value) override { SetValue(value, value); }
    void SetValue(int low, int high) override;
    void GetValue(int& low, int& high) override;
    void GetValue(double& low, double& high) override;

    boxarith::int_ival Range(); // GetValue in one
    boxarith::int_ival StatedRange() const { return value_; }
    void Narrow(int low, int high); // what generation found out; the next one forgets it

protected:
    void Write(uir_value* place) const override;

private:
    static constexpr boxarith::int_ival everything{-2147483647 - 1, 2147483647};
    boxarith::int_ival value_ = everything, found_ = everything;
};

class QXERealVariable : public QXEVariable, public virtual IQXERealVariable {
public:
    QXERealVariable(const char* name, QXEScheduler* scheduler) : QXEVariable(name, scheduler) {}

    QXEVariable* Clone() const override { return new QXERealVariable(*this); }
    uir_kind Kind() const override { return kind_real; }

    using QXEVariable::GetValue;
    using QXEVariable::SetValue;
    void SetValue(double value) override { SetValue(value, value); }
    void SetValue(double low, double high) override;
    void SetValue(int value) override { SetValue(double(value), double(value)); }
    void SetValue(int low, int high) override { SetValue(double(low), double(high)); }
    void GetValue(int& low, int& high) override; // without the fraction
    void GetValue(double& low, double& high) override;

protected:
    void Write(uir_value* place) const override;

private:
    boxarith::real_ival value_{-1.7976931348623157e308, 1.7976931348623157e308};
};

// A set of whole numbers: between its bounds, or exactly these.
class QXESetVariable : public QXEVariable {
public:
    QXESetVariable(const char* name, QXEScheduler* scheduler) : QXEVariable(name, scheduler) {}

    QXEVariable* Clone() const override { return new QXESetVariable(*this); }
    uir_kind Kind() const override { return kind_set; }

    using QXEVariable::GetValue;
    using QXEVariable::SetValue;
    void SetValue(int value) override { SetValue(value, value); }
    void SetValue(int low, int high) override;
    void GetValue(int& low, int& high) override;
    void AddValues(int low, int high); // to those that it has

protected:
    void Write(uir_value* place) const override;

private:
    boxarith::set value_;
};

// Numbers in the model. They enter it as they stand, and no search touches them.
class QXEIntConstant : public QXEIntVariable, public virtual IQXEIntConstant {
public:
    QXEIntConstant(int value, QXEScheduler* scheduler) : QXEIntVariable("", scheduler) { SetValue(value); }

    QXEVariable* Clone() const override { return new QXEIntConstant(*this); }
    int Create() override;
    bool IsConstant() const override { return true; }
};

class QXERealConstant : public QXERealVariable, public virtual IQXERealConstant {
public:
    QXERealConstant(double value, QXEScheduler* scheduler) : QXERealVariable("", scheduler) { SetValue(value); }

    QXEVariable* Clone() const override { return new QXERealConstant(*this); }
    int Create() override;
    bool IsConstant() const override { return true; }

    using QXERealVariable::SetValue;
    void SetValue(double low, double) override { QXERealVariable::SetValue(low, low); }
    void SetValue(int low, int) override { QXERealVariable::SetValue(double(low), double(low)); }
};

// A name as the solver's notation can write it: all but letters and digits becomes '_'.
std::string SolverWord(std::string text);

// A double as an int, without its fraction; what lies beyond all of them gives the nearest.
int Truncated(double value);
