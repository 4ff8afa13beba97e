#pragma once
// Numbers of the commands that windows carry out. Those of the document stand in sketch/app/commands.h.

enum ProgramCommand : int {
    SavePicture = 1113,
    ChooseBackground = 1223,
    FitAll = 32670,
    ZoomWindow = 32671,
    DynamicZooming = 32672,
    DynamicPanning = 32673,
    GlobalPanning = 32674,
    EditGridValues = 32675,
    CircularGridPoints = 32676,
    EraseGrid = 32677,
    RectangularGridLines = 32678,
    RectangularGridPoints = 32679,
    CircularGridLines = 32680,
    ExpandLine = 32796,
    CollapseLine = 32797,
    ExpandOrGoDown = 32798,
    CollapseOrGoUp = 32799,
    Show2DToolBar = 32815,
    ShowQuickConstraints = 32818,
    AllowDragElements = 32823,
};
