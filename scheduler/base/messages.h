#pragma once

#include "scheduler/base/dstring.h"

#include <vector>

// One text of the message files. Inside this library only: other code asks loadMessage (TError.h).
struct Message {
    dstring module;
    int id;
    dstring text;
};

void replaceMessages(const std::vector<Message>& messages); // a later text of the same module and id wins
