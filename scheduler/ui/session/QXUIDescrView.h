#pragma once

#include "scheduler/ui/session/TextView.h"

// The description of a model object.
class QXUIDescrView : public TextView {
public:
    void OnInitialUpdate() override;

protected:
    void commit() override;
    void updateTitle() override;
};
