#pragma once
// The right pane of a sketch window: shows the sketch and turns the mouse into zooming, picking and dragging.

#include "desktop/View.h"
#include "sketch/program/SketchPicture.h"
#include "sketch/view/CDPKTestSession2DInteractiveContext.h"

class CDPKTestDoc;
class GridCommands;

class CDPKTest2DView : public desktop::View {
public:
    CDPKTest2DView();
    ~CDPKTest2DView() override;

    void OnInitialUpdate() override;
    void OnUpdate(desktop::View* sender, const desktop::Hint& hint) override;

    const ViewMapping& GetMapping() const { return mapping_; }
    CDPKTestSession2DInteractiveContext& GetContext() { return *context_; }
    Grid& GetGrid() { return grid_; }
    // Something of the grid is another now.
    void RedrawAll();

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    enum class Mode { Pick, Zoom, ZoomWindow, Pan, PlaceCentre };

    CDPKTestDoc& GetSketch() const;
    void AddCommands();
    void SwitchMode(Mode mode);
    void LeaveMode();
    void ShowCursor();

    void OnPress(const gp_XY& pixel, bool zooms);
    void OnDrag(const gp_XY& pixel, bool zooms);
    void DragOrSelect(const gp_XY& pixel);
    void OnRelease(const gp_XY& pixel, bool zooms, bool joins);
    void OnRightRelease(const gp_XY& pixel, const QPoint& screenPosition);
    void ShowHit(const gp_XY& pixel);
    void ShowTip(const QPoint& pixel);

    Bounds FindSurroundings() const;
    void FitEverything();
    void SaveThePicture();
    void ChooseTheBackground();

    void PaintBand(QPainter& painter) const;
    void PaintPlace(QPainter& painter) const;

    ViewMapping mapping_;
    Grid grid_;
    std::unique_ptr<CDPKTestSession2DInteractiveContext> context_;
    std::unique_ptr<GridCommands> gridCommands_;
    SketchPicture picture_{mapping_, grid_}; // without what changes with the pointer

    Mode mode_ = Mode::Pick;
    // The last press of the left button, and what has become of it.
    struct Press {
        gp_XY place{0, 0};
        bool isHeld = false;
        bool draws = false;        // it belongs to a tool
        TDF_Label picked{};        // until a drag takes it
        bool hasLeftPlace = false; // farther than a shaky hand goes
        bool hasZoomed = false;
        bool isOver = false;          // what it began has ended before the button comes up
        bool wantsProperties = false; // when the button comes up
    };
    Press press_;
    gp_XY current_{0, 0};
    bool bandVisible_ = false;
    gp_XY centreBefore_{0, 0};      // of the view, while its new centre is looked for
    double sizeBefore_ = 0;         // likewise
    std::optional<Bounds> inSight_; // before the window's size began to change
    std::optional<gp_XY> hit_;
    QString drawnSize_; // of what a tool shows

    static inline bool allowsDragging = true; // in all windows
};
