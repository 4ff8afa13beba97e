#pragma once

#include "scheduler/model/TQXProject.h"

#include <algorithm>
#include <utility>

// Who refers to an object: what a project asks before it changes or destroys one.

// Objects in the order in which a project is read: compounds by their kind, and each kind in the order of creation.
inline std::pair<std::ptrdiff_t, std::uint64_t> placeInProject(const TQXObject& object) {
    static constexpr TQXObjectType kinds[] = {otProject, otJobClass, otDiscreteClass, otQuantityClass, otResourceClass,
                                              otJob,     otDiscrete, otQuantity,      otResource,      otProfile};
    return {std::ranges::find(kinds, object.getObjectType()) - kinds, object.getSerial()};
}

// The objects that point to the target with that link, in project order.
template <class T, class Target>
std::vector<T*> referring(const TQXObject& target, TQXLink<Target> T::*link, bool withCopies = false) {
    std::vector<T*> found;
    for (TQXReference* reference = target.links.first(); reference; reference = reference->next) {
        auto* from = static_cast<TQXLinkBase*>(reference);
        T* holder = dynamic_cast<T*>(&from->holder);
        if (holder && &(holder->*link) == from && (withCopies || !holder->isTemporary())) found.push_back(holder);
    }
    std::sort(found.begin(), found.end(),
              [](const T* a, const T* b) { return placeInProject(*a) < placeInProject(*b); });
    return found;
}

// The objects that have the element in that list, in project order; twice when it stands there twice.
template <class T, class I, class Element>
std::vector<T*> listing(const Element& element, TQXObjectContainer<I, Element> T::*list) {
    std::vector<T*> found;
    for (TQXReference* place = element.places.first(); place; place = place->next) {
        const TQXObjectList* at = static_cast<TQXObjectList::Place*>(place)->list;
        T* holder = dynamic_cast<T*>(at->getHolder());
        if (holder && &(holder->*list) == at && !holder->isTemporary()) found.push_back(holder);
    }
    std::sort(found.begin(), found.end(),
              [](const T* a, const T* b) { return placeInProject(*a) < placeInProject(*b); });
    return found;
}
