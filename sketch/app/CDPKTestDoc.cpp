// Files and scripts, and what everybody is told.

#include "sketch/app/CDPKTestDoc.h"

#include "desktop/Application.h"
#include "desktop/Boxes.h"
#include "desktop/MainFrame.h"
#include "desktop/Texts.h"
#include "sketch/app/DPKTestApp.h"
#include "sketch/app/ScriptRecorder.h"
#include "sketch/app/texts.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <TDataStd_Integer.hxx>
#include <TDataStd_Real.hxx>
#include <TopoDS.hxx>

#include <QFileInfo>

#include <algorithm>
#include <utility>

using desktop::GetText;
using desktop::ShowBox;

namespace {

// Answers true only for a sketch that was read; otherwise data keeps what it held, since Read
// assigns it as its last step. A box gives the reason, except after silentFailure.
bool ReadSketch(const QString& path, Handle(TDocStd_Document) & data) {
    const int failure = DPKTestApp::Get()->Read(path, data);
    if (!failure || failure == silentFailure) return !failure;
    const bool isReadable = failure == ErrorReading || failure == UnrecognizedFormat;
    ShowBox(QStringLiteral("%1:\n%2").arg(GetText(failure), path) +
            (isReadable ? QStringLiteral("\nThe file is damaged, or it is no sketch.") : QString()));
    return false;
}

} // namespace

// If NewCommand throws, the scope was never built, so its destructor doesn't run and aborts
// nothing.
CommandScope::CommandScope(CDPKTestDoc& document) : document_(document) { document.NewCommand(); }

// Aborts on every way out that skipped Commit, early returns and exceptions alike. Nothing may
// escape from here: a destructor that throws ends the program.
CommandScope::~CommandScope() {
    if (committed_) return;
    try {
        document_.AbortCommand();
    } catch (...) {
        // The failure that led here is on its way to the user already.
    }
}

void CommandScope::Commit() {
    document_.CommitCommand();
    // Set only once CommitCommand has returned, so a commit that throws is still aborted by the
    // destructor.
    committed_ = true;
}

CDPKTestDoc::CDPKTestDoc() {
    AddFileCommands();
    AddEditCommands();
    AddSolvingCommands();
    AddToolCommands();
}

CDPKTestDoc::~CDPKTestDoc() { DeleteContents(); }

void CDPKTestDoc::Tell(Change change, const TDF_Label& label) {
    // Both notes concern constraints alone: a new one gives both, a new value only the first, a
    // removal neither.
    if (change != Change::Removed && !GetLabelConstraint(label).IsNull()) solving_.NoteChange();
    if (change == Change::Added && !GetLabelConstraint(label).IsNull()) solving_.NoteNewConstraint();
    if (change != Change::Valued) solving_.DropRestingSolver();
    // Fetched after the drop above, so no pointer from before it is used. Null without incremental
    // solving.
    SketchSolver* solver = solving_.GetSolver();
    switch (change) {
    case Change::Added:
        Notify(HintAdded, label);
        if (script_) script_->Label(label);
        if (solver) solver->TransferLabel(label);
        break;
    case Change::Removed:
        Notify(HintRemoved, label);
        if (script_) script_->RemoveLabel(label);
        if (solver) solver->RemoveLabel(label);
        break;
    case Change::Valued:
        Notify(HintChanged, label);
        if (script_) script_->ModifyValue(label);
        // Goes through solving_ even when solver is null, unlike the two cases above.
        solving_.TransferValue(label);
        break;
    }
}

void CDPKTestDoc::ShowPrompt(int text) {
    if (desktop::MainFrame* frame = desktop::Application::Get().GetMainFrame()) frame->SetPrompt(GetText(text));
}

void CDPKTestDoc::ShowReady() {
    // IsBusy is also true once data_ is null, so a closed sketch shows no prompt.
    if (!IsBusy() && !IsCreating()) ShowPrompt(solving_.GetPrompt());
}

// Files --------------------------------------------------------------------------------------------------------------

bool CDPKTestDoc::OnNewDocument() {
    if (!Document::OnNewDocument()) return false;
    const Handle(TDocStd_Document) data = DPKTestApp::Get()->Make();
    // The plane 0x + 0y + 1z + 0 = 0, that is z = 0, becomes the sketch face. It must stand on
    // child 0 before TakeData, which reads face_ from there.
    BuildGenerated(data->Main().FindChild(0), BRepBuilderAPI_MakeFace(gp_Pln(0, 0, 1, 0)).Face());
    TakeData(data);
    return true;
}

bool CDPKTestDoc::OnOpenDocument(const QString& path) {
    Handle(TDocStd_Document) data;
    // Read first, so that a file that fails leaves the present sketch as it is.
    if (!ReadSketch(path, data)) return false;
    DeleteContents();
    TakeData(data);
    return true;
}

void CDPKTestDoc::TakeData(const Handle(TDocStd_Document) & data) {
    data_ = data;
    index_.reset();
    sketch_ = data->Main().FindChild(0);
    face_ = TopoDS::Face(GetLabelShape(sketch_));
    shapeCounter_ = GetLabelInteger(sketch_).value_or(0);
    // Ends one above the highest number in use: sets 2 and 5 give 6. A set without a number counts
    // as 0, and without sets this stays 1.
    setCounter_ = 1;
    for (const TDF_Label& object : CollectChildLabels(sketch_))
        if (IsRigidSetLabel(object)) setCounter_ = std::max(setCounter_, GetLabelInteger(object).value_or(0) + 1);
    // Runs outside a command and before the undo limit is set, so Undo doesn't bring the damage
    // back. It may clear members, hence the second reset of index_.
    const bool repaired = RepairSketch();
    index_.reset();
    solving_.Forget();
    data->SetUndoLimit(undoLimit);
    SetModified(repaired);
}

// What other programs or old versions left incomplete.
bool CDPKTestDoc::RepairSketch() {
    bool repaired = false;
    for (const TDF_Label& object : CollectChildLabels(sketch_)) {
        const std::vector<TDF_Label> children = CollectChildLabels(object);
        if (IsRigidSetLabel(object)) {
            for (const TDF_Label& member : children) {
                const TDF_Label target = GetReferencedLabel(member);
                // The null test comes first because the next ones ask the label itself.
                const bool isSound = !target.IsNull() && target.HasAttribute() && target.IsDescendant(sketch_) &&
                                     target != object && !IsInRigidSet(object, target);
                if (isSound) continue;
                member.ForgetAllAttributes();
                repaired = true;
            }
        } else if (IsSplineEdge(GetLabelShape(object), face_)) {
            for (std::size_t i = 0; i < children.size(); ++i) {
                // Numbers already there stay. A missing one follows from the position: the third
                // point, i = 2, gets 2 * splineKeyStep.
                if (GetLabelReal(children[i])) continue;
                TDataStd_Real::Set(children[i], splineKeyStep * static_cast<double>(i));
                repaired = true;
            }
        } else if (RepairArc(object)) {
            repaired = true;
        }
    }
    return repaired;
}

// Constraints on the ends of an edge hold something only when the labels below it have the edge's own vertices.
bool CDPKTestDoc::RepairArc(const TDF_Label& object) {
    const TopoDS_Shape edge = GetLabelShape(object);
    std::vector<TopoDS_Shape> ends;
    for (const TDF_Label& child : CollectChildLabels(object))
        if (const TopoDS_Shape end = GetLabelShape(child); !end.IsNull()) ends.push_back(end);
    if (edge.IsNull() || edge.ShapeType() != TopAbs_EDGE || ends.size() != 2) return false;
    const std::vector<TopoDS_Shape> vertices = CollectVertices(edge);
    // Order counts: the right vertices the wrong way round are a mismatch, too.
    const bool matches = vertices.size() == 2 && ends[0].IsSame(vertices[0]) && ends[1].IsSame(vertices[1]);
    if (matches || GetEdgeCurveType(edge, face_) > GeomAbs_Ellipse) return false;

    const EdgeCurve curve = GetEdgeCurve(edge, face_);
    if (!curve.IsBounded()) return false;
    // Starts at sketch_ instead of object, so that copies of the edge in constraint arguments are
    // replaced as well.
    ReplaceShapeInTree(sketch_, edge, MakeOpenArc(curve, face_), GetLabelName(object), true, object, ends, false);
    return true;
}

bool CDPKTestDoc::OnSaveDocument(const QString& path) {
    LetGo();
    if (!IsCreating()) StopTools();
    // TakeData finds the count here again, so numbering goes on after reopening.
    TDataStd_Integer::Set(sketch_, shapeCounter_);
    if (const QString failure = DPKTestApp::Get()->Write(data_, path); !failure.isEmpty()) {
        ShowBox(QStringLiteral("%1 can't be saved. %2").arg(path, failure));
        return false;
    }
    // A failed write returns earlier and leaves the modified flag as it was.
    SetModified(false);
    return true;
}

bool CDPKTestDoc::Reload() {
    const QDateTime before = QFileInfo(GetPathName()).lastModified(); // somebody else may save it while it loads
    Handle(TDocStd_Document) data;
    if (!ReadSketch(GetPathName(), data)) return false;
    // Nothing has changed up to here, so a failed read keeps the sketch, its script and its file
    // time.
    SetFileTime(before);
    StopTools();
    EndScript();
    StartAnew([&] {
        // Keeps the old document alive while TakeData overwrites data_; it is closed only after
        // sketch_ and face_ have moved on.
        const Handle(TDocStd_Document) old = data_;
        TakeData(data);
        DPKTestApp::Get()->Close(old);
    });
    return true;
}

void CDPKTestDoc::OnCloseDocument() {
    if (!solving_.IsBusy()) {
        EndScript();
        return Document::OnCloseDocument();
    }
    // The command that waits for the solver comes back first.
    StopSolver();
    for (desktop::ChildFrame* frame : GetFrames()) desktop::Application::Get().PostponeClose(frame);
}

// Tools, script and solver end while the labels still exist; the document closes last. A second
// call finds data_ null and returns.
void CDPKTestDoc::DeleteContents() {
    if (data_.IsNull()) return;
    StopTools();
    EndScript();
    solving_.LeaveIncremental();
    selection_.clear();
    selected_.Clear();
    // A TDF_Label doesn't keep its document alive, so this one is emptied before the close.
    sketch_ = {};
    DPKTestApp::Get()->Close(data_);
    data_.Nullify();
}

// Script -------------------------------------------------------------------------------------------------------------

bool CDPKTestDoc::RecordScript(const QString& path) {
    try {
        // When the constructor throws, the assignment doesn't happen, and a recording already
        // under way goes on.
        script_ = std::make_unique<ScriptRecorder>(*this, path.toStdString());
    } catch (const std::runtime_error&) {
        ShowBox(GetText(ScriptNotOpened));
        return false;
    }
    solving_.DropRestingSolver(); // the script doesn't know what came before
    return true;
}

void CDPKTestDoc::EndScript() {
    // Emptied before closing, so IsRecording is false by the time a box may show.
    const std::unique_ptr<ScriptRecorder> script = std::exchange(script_, nullptr);
    if (script && !script->Close())
        ShowBox(QStringLiteral("The script is incomplete: %1 can't be written.")
                    .arg(QString::fromStdString(script->GetPath())));
}
