/*
 * Sets up a branch and bound method on a snapshot's values and runs it in steps. Begin must come
 * before GoOn, and each GoOn resumes the same method until End drops it or another Begin replaces
 * it.
 */
#include "scheduler/engine/SolverRun.h"

void SolverRun::Begin(const Snapshot& root, unsigned objective, bool proves, const std::vector<unsigned>& variables) {
    constexpr int ready = 1;
    values_.Use(root);
    method_ = Method(meth_create_b_and_b(), task_.model, task_.environment);
    // Parameters are passed by address, so the flag has to become an int first.
    const int optimal = proves;
    meth_set_param(method_, param_objective, &objective);
    meth_set_param(method_, param_optimal, &optimal);
    for (const unsigned variable : variables) meth_set_param(method_, param_variable, &variable);
    if (meth_init(method_) != ready) End();
}

bound_answer SolverRun::GoOn(Snapshot& solution) {
    ++steps;
    const auto answer = bound_answer(meth_run(method_));
    // Without a table the caller's snapshot keeps its old value.
    if (Table found{meth_b_and_b_get_first_solution(method_)}) solution = std::make_shared<Table>(std::move(found));
    return answer;
}

// Without a solution the solver tells only by the contradiction whether it was stopped.
bool SolverRun::IsStopped(bound_answer answer) const {
    return answer == bound_stopped || (answer == bound_none && meth_get_attr_int(method_, attr_inconsistent) == 0);
}
