#include "scheduler/base/XPCriticalSection.h"

XPCriticalSection::XPCriticalSection(bool enterNow) : enteredAtStart_(enterNow) {
    if (enterNow) enter();
}

XPCriticalSection::~XPCriticalSection() {
    if (enteredAtStart_) leave();
}

void XPCriticalSection::enter() {
    mutex_.lock();
    owner_ = std::this_thread::get_id();
    ++entered_;
}

void XPCriticalSection::leave() {
    if (owner_ != std::this_thread::get_id()) return;
    if (--entered_ == 0) owner_ = std::thread::id();
    mutex_.unlock();
}
