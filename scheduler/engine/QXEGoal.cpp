/*
 * Registers goals with their scheduler and gives the solver one handle per goal to make small.
 * Minimising hands over the variable itself, while maximising first builds a variable for its
 * negative.
 */
#include "scheduler/engine/QXEGoal.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/nodes.h"

QXEGoal::QXEGoal(QXEVariable* variable, QXEScheduler* scheduler) : QXEObject(scheduler), variable_(variable) {
    if (scheduler) scheduler->goals.push_back(this);
}

QXEGoal::~QXEGoal() {
    if (Detaches()) RemoveLast(GetScheduler()->goals, this);
}

unsigned QXEMinimize::Generate(unsigned) { return GetVariable() ? GetVariable()->GetVarHandle() : 0; }

// Without a job there is no variable, and Generate then answers 0.
QXEMinimizeJobDuration::QXEMinimizeJobDuration(QXEJob* job, QXEScheduler* scheduler)
    : QXEMinimize(job ? job->GetDuration() : nullptr, scheduler) {}

unsigned QXEMaximize::Generate(unsigned model) {
    if (!GetVariable()) return 0;
    const Nodes nodes{model};
    const uir_kind kind = GetVariable()->Kind() == kind_real ? kind_real : kind_integer; // -1 is no boolean
    const unsigned negated = nodes.variable(kind);
    const unsigned value = uir_create_unary_op(model, op_minus, GetVariable()->GetVarHandle());
    // Ties the new variable to the negative: for a value of 3 to 8 it runs from -8 to -3, and its
    // least, -8, belongs to the greatest value, 8.
    nodes.require(nodes.apply(op_equal, negated, value));
    return negated;
}

IQXEMinimize& IQXEMinimize::create(IQXEVariable* variable, IQXEScheduler* scheduler) {
    return *new QXEMinimize(Unwrap<QXEVariable>(variable), Unwrap<QXEScheduler>(scheduler));
}

IQXEMaximize& IQXEMaximize::create(IQXEVariable* variable, IQXEScheduler* scheduler) {
    return *new QXEMaximize(Unwrap<QXEVariable>(variable), Unwrap<QXEScheduler>(scheduler));
}

IQXEMinimizeJobDuration& IQXEMinimizeJobDuration::create(IQXEJob* job, IQXEScheduler* scheduler) {
    return *new QXEMinimizeJobDuration(Unwrap<QXEJob>(job), Unwrap<QXEScheduler>(scheduler));
}
