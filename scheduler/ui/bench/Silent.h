#pragma once

#include "desktop/Boxes.h"

// Says no to every box of the program, so that a benchmark never waits.
class Silent : public desktop::Boxes {
public:
    desktop::BoxAnswer Show(const QString&, desktop::BoxIcon, desktop::BoxButtons) override {
        return desktop::BoxAnswer::No;
    }
};
