#pragma once
// The main window. It tells the quick-constraints bar, once there is one, which sketch is in front and what is selected
// there.

#include "desktop/MainFrame.h"

class CDPKTestConstrDlgBar;
class CDPKTestDoc;
namespace desktop {
class DockBar;
}

class CMainFrame : public desktop::MainFrame {
public:
    CMainFrame();

    // Bars stand where they were when the program was left.
    void RestoreBars();
    void SetActiveDocument(CDPKTestDoc* sketch);
    void ClearActiveDocument();
    CDPKTestConstrDlgBar* GetQuickConstraints() const { return quickConstraints_; } // null before its first use

    void OnActivateFrame(desktop::ChildFrame* frame) override;

protected:
    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void SaveBars() const;
    void ToggleQuickConstraints();

    QToolBar* viewToolBar_;
    desktop::DockBar* dock_ = nullptr;
    CDPKTestConstrDlgBar* quickConstraints_ = nullptr;
    CDPKTestDoc* activeDocument_ = nullptr;
};
