/*
 * Ties the life of an object to the register of its scheduler: it is numbered when made or copied,
 * and taken out when it dies, unless the scheduler is closing.
 */
#include "scheduler/engine/QXEScheduler.h"

QXEObject::QXEObject(QXEScheduler* scheduler) : scheduler_(scheduler) {
    if (scheduler) id_ = scheduler->Register(this);
}

QXEObject::QXEObject(const QXEObject& other) : QXEObject(other.scheduler_) {}

QXEObject::~QXEObject() {
    if (Detaches()) scheduler_->Deregister(id_);
}

void QXEObject::NoteChange() const {
    if (scheduler_) scheduler_->NoteChange();
}

bool QXEObject::Detaches() const { return scheduler_ && !scheduler_->IsClosing(); }
