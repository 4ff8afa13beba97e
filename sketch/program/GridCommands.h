#pragma once
// The commands of a view's grid, and the dialogs for its values. The view follows while these are typed; Cancel puts
// back what was there.

#include "sketch/view/Grid.h"

#include <memory>

class CDPKTest2DView;
class GridDialog;

class GridCommands {
public:
    explicit GridCommands(CDPKTest2DView& view);
    ~GridCommands();

private:
    void Activate(Grid::Type type, Grid::DrawMode mode);
    void Edit();
    void Erase();

    CDPKTest2DView& view_;
    std::unique_ptr<GridDialog> rectangular_, circular_;
};
