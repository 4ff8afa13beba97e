// The document's commands, as menus, keys and buttons give them.

#include "desktop/Boxes.h"
#include "desktop/commands.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/creation_tools.h"

#include <QFileInfo>

#include <typeinfo>
#include <utility>

using desktop::CommandState;

namespace {

desktop::FileQuestion ExchangeQuestion(const char* title, const QString& name = {}) {
    // Both export and import ask through this. Only export proposes a name.
    return {QString::fromLatin1(title), QStringLiteral("DPK Binary (*.dkx);;All files (*.*)"), QStringLiteral(".dkx"),
            name};
}

// A command that starts a tool, and whether that one is at work.
struct Creator {
    SketchCommand command;
    std::unique_ptr<CDPKTestDraggingShape> (*make)(const TDF_Label& sketch, const TopoDS_Face& face);
    // Lets the update of a command tell whether its own tool is the one drawing.
    bool (*isMade)(const CDPKTestDraggingShape& tool);
};

// The types are compared exactly because the tools inherit from one another: a segment is also a
// line, and a dynamic_cast would check the line command while a segment is drawn.
template <class Tool>
Creator Creates(SketchCommand command) {
    return {command,
            [](const TDF_Label& sketch, const TopoDS_Face& face) -> std::unique_ptr<CDPKTestDraggingShape> {
                return std::make_unique<Tool>(sketch, face);
            },
            [](const CDPKTestDraggingShape& tool) { return typeid(tool) == typeid(Tool); }};
}

// The commands keep references to these rows, so the table must live as long as they do. The
// spline is absent because its command also ends the drawing.
const Creator creators[] = {
    Creates<CDPKTestDraggingVertex>(CreatePoint),
    Creates<CDPKTestDraggingSegment>(CreateSegment),
    Creates<CDPKTestDraggingCircle>(CreateCircle),
    Creates<CDPKTestDraggingEllipse>(CreateEllipse),
    Creates<CDPKTestDraggingCircularArc>(CreateCircularArc),
    Creates<CDPKTestDraggingEllipticArc>(CreateEllipticArc),
    Creates<CDPKTestDraggingLine>(CreateLine),
    Creates<CDPKTestDraggingParabola>(CreateParabola),
    Creates<CDPKTestDraggingHyperbola>(CreateHyperbola),
};

} // namespace

// Registers a command that calls LetGo before its own work. The commands that stop the solver or
// the tools are registered by OnCommand instead, and so run without that step.
void CDPKTestDoc::AddCommand(int command, std::function<void()> run, std::function<void(CommandState&)> update) {
    OnCommand(
        command,
        [this, run = std::move(run)] {
            LetGo();
            run();
        },
        std::move(update));
}

void CDPKTestDoc::AddFileCommands() {
    const auto whenIdle = [this](CommandState& state) { state.Enable(!IsBusy()); };
    // Only the state of these commands is set here, not what they do.
    for (const int command : {desktop::FileClose, desktop::FileSave, desktop::FileSaveAs})
        OnUpdateCommand(command, whenIdle);
    AddCommand(
        ReloadCommand,
        [this] {
            const QString question =
                QStringLiteral("Read %1 from its file again? All changes since the last save will be lost.");
            // Any answer but Yes, closing the box included, keeps the changes.
            if (desktop::ShowBox(question.arg(GetTitle()), desktop::BoxIcon::Question, desktop::BoxButtons::YesNo) ==
                desktop::BoxAnswer::Yes)
                Reload();
        },
        [this](CommandState& state) { state.Enable(!IsBusy() && IsModified() && !GetPathName().isEmpty()); });
    // Reading again makes sense only with changes to drop and a file to read, hence the three
    // conditions above.
    AddCommand(
        ExportExchangeFile,
        [this] {
            // Takes off only the last suffix: "part.a.dkx" proposes "part.a".
            const QString name = QFileInfo(GetTitle()).completeBaseName();
            // An empty path means that the user cancelled, and nothing is written.
            if (const QString path = desktop::AskSaveFile(ExchangeQuestion("Export", name)); !path.isEmpty())
                ExportTo(path);
        },
        whenIdle);
    AddCommand(
        ImportExchangeFile,
        [this] {
            if (const QString path = desktop::AskOpenFile(ExchangeQuestion("Import")); !path.isEmpty())
                ImportFrom(path);
        },
        whenIdle);
    AddCommand(
        RecordScriptCommand,
        [this] {
            // One command both starts and ends a recording. A running one ends before any file is
            // asked for, and the check mark shows which of the two a click will do.
            if (IsRecording()) return EndScript();
            const QString path = desktop::AskSaveFile({QStringLiteral("Record Script"),
                                                       QStringLiteral("DPK Script File (*.cpp);;All files (*.*)"),
                                                       QStringLiteral(".cpp"),
                                                       {}});
            if (!path.isEmpty()) RecordScript(path);
        },
        [this](CommandState& state) { state.Check(IsRecording()); });
}

void CDPKTestDoc::AddEditCommands() {
    AddCommand(
        desktop::EditUndo, [this] { Undo(); }, [this](CommandState& state) { state.Enable(CanUndo()); });
    AddCommand(
        desktop::EditRedo, [this] { Redo(); }, [this](CommandState& state) { state.Enable(CanRedo()); });
    AddCommand(
        DeleteSelected, [this] { DeleteSelection(); },
        [this](CommandState& state) { state.Enable(CanDeleteSelection()); });
    AddCommand(
        CreateRigidSetCommand, [this] { CreateRigidSet(); }, [this](CommandState& state) { state.Enable(!IsBusy()); });
    AddCommand(
        RemoveFromRigidSetCommand, [this] { RemoveSelectionFromRigidSet(); },
        [this](CommandState& state) { state.Enable(CanRemoveFromRigidSet()); });
}

void CDPKTestDoc::AddSolvingCommands() {
    AddCommand(
        CalculateCommand, [this] { Calculate(); }, [this](CommandState& state) { state.Enable(CanCalculate()); });
    // Enabled just while the solver works, when most other commands are disabled.
    OnCommand(
        StopSolving, [this] { StopSolver(); }, [this](CommandState& state) { state.Enable(solving_.IsBusy()); });
    // A switch: each run inverts the current setting, and the check mark is read from the document
    // at every update, so it also follows changes made elsewhere.
    AddCommand(
        IncrementalSolving, [this] { SetIncremental(!IsIncremental()); },
        [this](CommandState& state) {
            state.Enable(!IsBusy());
            state.Check(IsIncremental());
        });
    // Works on the solver's own setting, and can be switched only while incremental solving is on.
    // The check mark still shows the setting when the command is disabled.
    AddCommand(
        MoveUnderconstrained, [this] { solving_.SetMovesUnderConstraints(!MovesUnderConstraints()); },
        [this](CommandState& state) {
            state.Enable(!IsBusy() && IsIncremental());
            state.Check(MovesUnderConstraints());
        });
}

void CDPKTestDoc::AddToolCommands() {
    for (const Creator& creator : creators)
        AddCommand(
            creator.command, [this, &creator] { StartTool(creator.make(sketch_, face_)); },
            [this, &creator](CommandState& state) {
                const CDPKTestDraggingShape* drawing = tools_.GetDrawing();
                state.Enable(!IsBusy());
                // There may be no drawing tool, so the pointer is tested before isMade takes a
                // reference to it.
                state.Check(drawing && creator.isMade(*drawing));
            });
    AddCommand(
        CreateSpline,
        [this] {
            // Given while a spline is being drawn, the command finishes it instead of starting
            // another. The same button thus opens and closes the drawing.
            if (IsDrawingSpline()) return tools_.FinishSpline();
            StartTool(std::make_unique<CDPKTestDraggingSpline>(sketch_, face_));
        },
        [this](CommandState& state) {
            state.Enable(!IsBusy());
            state.Check(IsDrawingSpline());
        });
    // Does the same as a second CreateSpline, but is enabled only during the drawing and so can
    // never start a spline.
    AddCommand(
        FinishSpline, [this] { tools_.FinishSpline(); },
        [this](CommandState& state) { state.Enable(!IsBusy() && IsDrawingSpline()); });
    AddCommand(
        InsertPointIntoSpline, [this] { StartInsertingPoint(); },
        [this](CommandState& state) { state.Enable(CanInsertPointIntoSpline()); });
    // Depends on whether there are tools, not on IsBusy, so tools can be stopped while other
    // commands are blocked.
    OnCommand(
        StopToolsCommand, [this] { StopTools(); }, [this](CommandState& state) { state.Enable(HasTools()); });
    // Sets no enabled state, only the check mark, as the switch touches nothing but snap_.
    AddCommand(
        SnapToPoint, [this] { snap_ = !snap_; }, [this](CommandState& state) { state.Check(snap_); });
}
