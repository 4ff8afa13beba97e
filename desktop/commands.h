#pragma once
// Numbers of the commands that every desktop program has. Programs number their own below 57600.

namespace desktop {

enum StandardCommand : int {
    FileNew = 57600,
    FileOpen = 57601,
    FileClose = 57602,
    FileSave = 57603,
    FileSaveAs = 57604,
    FilePrintSetup = 57606,
    FilePrint = 57607,
    FilePrintPreview = 57609,
    FileRecentFirst = 57616, // one number for each recent file
    FileRecentLast = 57631,
    EditCopy = 57634,
    EditCut = 57635,
    EditPaste = 57637,
    EditUndo = 57643,
    EditRedo = 57644,
    WindowArrange = 57649,
    WindowCascade = 57650,
    WindowTile = 57651,
    AppAbout = 57664,
    AppExit = 57665,
    NextPane = 57680,
    PreviousPane = 57681,
    ViewToolBar = 59392,
    ViewStatusBar = 59393,
    WindowFirst = 65280, // one number for each open window in the Window menu
    WindowLast = 65535
};

// Panes of the status bar that show the lock keys.
enum LockPane : int { CapsLockPane = 59137, NumLockPane = 59138, ScrollLockPane = 59139 };

} // namespace desktop
