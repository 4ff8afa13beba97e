#pragma once

// The modelling language: what a schedule has to keep, as people write it.
//
//     Roof.Start >= Walls.Finish + 2;                           /* conditions, each with a semicolon */
//     Roof.Start < 12 -> not (Paint.Start in {10..14, 20});     /* also and, or; & | ! are the same */
//     int gap = Roof.Start - Walls.Finish;  gap <= 5;           /* variables: bool, int, real, set */
//     int constraint twice(int x) { twice = 2 * x; };           /* functions: the name is the result */
//     for int i in <1..5> all Roof.Start != 7 * i;              /* also exists, sum, prod, min, max */
//     for Person p in AssignedResources(Roof) sum p.Wage <= 9;  /* over objects of a class; see below */
//
// Numbers know + - * / ^, min and max of any number of values, abs, mod(a, b), floor, ceil, sqrt, exp, log, sin, cos,
// tan, asin, acos and atan. Objects are gone through in Subjobs(job), AssignedResources(job), Resources(pool) and
// ConsumedResources(resource), and asked by NumRequired(job, pool), Demand(job, crew), Consumption(job, stock),
// ConsumptionPerTime(job, stock), Eq(a, b), HasResource(pool, resource), IsSubjob(job, subjob), IsAssigned(job,
// resource), IsChosen(job, resource, pool) and VoidAssignment(job, pool), which leaves the job's units of a pool empty.

#include "scheduler/base/dstring.h"
#include "scheduler/engine/IQXEObject.h"

// What a name of a modelling-language text stands for.
enum PDNameKind : int {
    pdAny = 0,
    pdJob = 1,
    pdResource = 2,
    pdQuantityResource = 3,
    pdDiscreteResource = 4,
    pdClass = 5,
    pdVariable = 13,
    pdMember = 14,
    pdResourcePool = 15
};

// How the reader asks its caller for the objects behind names. `kind` says what is looked for (a PDNameKind); null:
// unknown. A name may be asked for with several kinds.
class QXEFindObject {
public:
    virtual IQXEObject* findMember(const dstring& owner, const dstring& member, int& kind) = 0;
    virtual IQXEObject* find(const dstring& name, int& kind) = 0;

protected:
    ~QXEFindObject() = default;
};

// The same for texts to write in place of names; empty: unknown.
class QXEFindName {
public:
    virtual dstring findMember(const dstring& owner, const dstring& member, int& kind) = 0;
    virtual dstring find(const dstring& name, int& kind) = 0;

protected:
    ~QXEFindName() = default;
};

// `code` is a message of the module "PDPARSER". The texts stay readable until the next call of PDParse on the same
// thread.
struct PDParseError {
    int code = 0;
    int line = 0;
    int flag = 0;
    const char* text = nullptr;
    const char* extra = nullptr;
};

// Reads a text of the modelling language into constraints of the target: a scheduler, a class or an object. A text with
// an error leaves the model as it was. So does one whose reading the scheduler's abort procedure stops; the code is 0
// then.
bool PDParse(const dstring& text, QXEFindObject& find, IQXEObject* target, PDParseError* error);

// Writes the text with every name replaced by what the callback answers. Names that it doesn't know stay as they are,
// and so does everything behind a syntax error.
bool PDParse(const dstring& text, QXEFindName& find, dstring& out, PDParseError* error);

// Both answer false on the first error, and then fill the record; without a record they always answer true.
