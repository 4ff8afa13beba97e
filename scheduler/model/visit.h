#pragma once

#include "scheduler/model/model.h"

// Walks over the objects of a project that its lists hold by kind. The visitor takes what the project gives: constant
// objects of a constant one.

template <class Project, class Visit>
void forEachStruct(Project& project, Visit visit) {
    visit(project.getMainJob());
    for (auto& job : project.getJobs()) visit(job);
    for (auto& discrete : project.getDiscretes()) visit(discrete);
    for (auto& quantity : project.getQuantities()) visit(quantity);
    for (auto& resource : project.getResources()) visit(resource);
}

template <class Project, class Visit>
void forEachVariable(Project& project, Visit visit) {
    for (auto& variable : project.getVariables()) visit(variable);
    forEachStruct(project, [&](auto& item) {
        for (auto& slot : item.getSlots()) visit(slot);
    });
}

template <class Project, class Visit>
void forEachClass(Project& project, Visit visit) {
    for (auto* classes : {&project.getJobClasses(), &project.getDiscreteClasses(), &project.getQuantityClasses(),
                          &project.getResourceClasses()})
        for (auto& item : *classes) visit(item);
}

// Everything whose statements are constraints: classes, the project itself and its objects.
template <class Project, class Visit>
void forEachConstrained(Project& project, Visit visit) {
    forEachClass(project, visit);
    visit(project);
    forEachStruct(project, visit);
}
