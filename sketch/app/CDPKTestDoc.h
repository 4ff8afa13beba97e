#pragma once
// One sketch: its objects, their selection, and the commands that change them. SketchTools draws and drags for it,
// SketchSolving solves it.
//
// The sketch label (the main label's child 0) holds the sketch face; every object is a child of it:
// - geometry: a shape and a name; below it the ends of a segment or arc, or the points of a spline, each of these with
//   a real number that orders them;
// - a constraint: kind, value and state; below it one child for each argument, with a copy of the argument's shape and
//   name. State 4: holds; 3: surplus, in conflict, or what the last solve failed at;
// - a rigid set: a placement and the set's number; below it one child with a reference for each member.
//
// Views learn of changes by hints (hints.h). Every change is one undoable command.

#include "desktop/Document.h"
#include "sketch/adapter/shapes.h"
#include "sketch/app/SketchSolving.h"
#include "sketch/app/SketchTools.h"
#include "sketch/app/commands.h"
#include "sketch/app/constraint_types.h"
#include "sketch/app/hints.h"
#include "sketch/app/labels.h"
#include "sketch/app/spline_points.h"

#include <TDF_LabelMap.hxx>
#include <TDocStd_Document.hxx>

#include <functional>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

class ScriptRecorder;

// Somebody beside the views who follows the selection.
class SelectionListener {
public:
    virtual void LabelSelected(const TDF_Label& label) = 0;
    virtual void LabelDeselected(const TDF_Label& label) = 0;
    virtual void SelectionCleared() = 0;
    virtual void NameChanged() = 0; // perhaps of something selected

protected:
    ~SelectionListener() = default;
};

struct ConstraintArgument {
    TopoDS_Shape shape;
    QString name;
};

struct ShakeMaxima {
    double rotation = 1.0; // radians
    double translation = 10.0;
    double scale = 2.0;
};

class CDPKTestDoc;

// One undoable command. Left without Commit, it takes everything back and the views start anew.
class CommandScope {
public:
    explicit CommandScope(CDPKTestDoc& document);
    ~CommandScope();
    CommandScope(const CommandScope&) = delete;
    CommandScope& operator=(const CommandScope&) = delete;
    void Commit();

private:
    CDPKTestDoc& document_;
    bool committed_ = false;
};

class CDPKTestDoc : public desktop::Document {
public:
    CDPKTestDoc();
    ~CDPKTestDoc() override;

    // Files ----------------------------------------------------------------------------------------------------------
    bool OnNewDocument() override;
    bool OnOpenDocument(const QString& path) override;
    bool OnSaveDocument(const QString& path) override;
    void OnCloseDocument() override;
    void DeleteContents() override;
    bool Reload();
    bool ExportTo(const QString& path);
    bool ImportFrom(const QString& path);

    // Undoable commands ----------------------------------------------------------------------------------------------
    // Everything that changes the sketch stands between NewCommand and CommitCommand, best in a CommandScope.
    void NewCommand();
    void CommitCommand();
    // One command for edits that belong together, solved once at their end.
    void EditTogether(const std::function<void()>& edits);
    static constexpr int undoLimit = 20; // commands
    // Takes the open command back. Views and a living solver start anew from the sketch as it was.
    void AbortCommand();
    void TakeBackCommand(); // the same for one that worked, much faster in a large sketch
    bool HasOpenCommand() const;
    void Undo();
    void Redo();
    bool CanUndo() const;
    bool CanRedo() const;

    // The sketch -----------------------------------------------------------------------------------------------------
    const Handle(TDocStd_Document) & GetData() const { return data_; }
    const TDF_Label& GetSketchLabel() const { return sketch_; }
    const TopoDS_Face& GetSketchFace() const { return face_; }
    gp_Pnt2d GetVertexPoint2d(const TopoDS_Shape& vertex) const;
    gp_Pnt2d GetLabelPoint2d(const TDF_Label& label) const;
    bool IsObjectLabel(const TDF_Label& label) const { return label.Father() == sketch_; }

    // Nobody is told of it.
    TDF_Label AddShapeLabel(const TDF_Label& parent, const TopoDS_Shape& shape, const QString& name, bool withParts);
    // Named after the document's counters.
    TDF_Label CreateShapeLabel(const TDF_Label& parent, const TopoDS_Shape& shape, bool withParts);
    // "Shape3: Circle". Empty for a label without a shape.
    QString DescribeLabel(const TDF_Label& label) const;
    // The same behind the names of the objects that it is part of; empty for a label without a shape.
    QString LabelPathText(const TDF_Label& label) const;
    // The object that a member of a rigid set or an argument of a constraint stands for.
    TDF_Label ResolveObjectLabel(const TDF_Label& label) const;

    // Puts the new shape wherever the old one stands. Old parts, where given, are replaced by the new ones in step.
    void ReplaceShapeInTree(const TDF_Label& parent, const TopoDS_Shape& old, const TopoDS_Shape& shape,
                            const QString& name, bool withParts, const TDF_Label& object,
                            const std::vector<TopoDS_Shape>& oldParts, bool notify);
    void NotifyRigidSetMembers();

    // Edits, each a command of its own -------------------------------------------------------------------------------
    // What the property dialogs do on OK. Answers the number of the text that refuses the values, or 0.
    int EditShape(const TDF_Label& object, const TopoDS_Shape& shape, const QString& name);
    int EditVertex(const TDF_Label& vertex, const gp_Pnt2d& place, const QString& name);
    void EditConstraint(const TDF_Label& constraint, const CDPKTestConstrProp& type, double value,
                        const std::vector<ConstraintArgument>& arguments);
    // Answers the new label; null when the points of a spline were fixed in its place.
    TDF_Label AddConstraint(const CDPKTestConstrProp& type, double value,
                            const std::vector<ConstraintArgument>& arguments, bool ownCommand = true);

    void CreateRigidSet();
    bool CanAddToRigidSet() const;
    // The sets that the selection may go into.
    std::vector<TDF_Label> GetRigidSetChoices() const;
    void AddSelectionToRigidSet(TDF_Label set); // a null label makes a new set
    bool CanRemoveFromRigidSet() const;
    void RemoveSelectionFromRigidSet();
    TDF_Label FindMembership(const TDF_Label& label) const;

    bool CanDeleteSelection() const;
    void DeleteSelection();
    void DeleteLabel(const TDF_Label& label, bool notify);
    // The spline through its points, one of them taken to be elsewhere. Null when there is none through them.
    TopoDS_Shape RebuildSplineShape(const TDF_Label& spline, const TDF_Label& moved = {},
                                    const gp_Pnt2d& place = {}) const;
    bool CanInsertPointIntoSpline() const;
    void StartInsertingPoint();

    bool CanShowProperties() const;

    const ShakeMaxima& GetShakeMaxima() const { return shake_; }
    bool CanShake() const;
    // A seed makes the moves repeatable.
    void Shake(const ShakeMaxima& maxima, unsigned seed);

    // Selection ------------------------------------------------------------------------------------------------------
    const std::vector<TDF_Label>& GetSelection() const { return selection_; }
    bool IsLabelSelected(const TDF_Label& label) const;
    void SelectLabel(const TDF_Label& label, desktop::View* sender = nullptr);
    void DeselectLabel(const TDF_Label& label, desktop::View* sender = nullptr);
    void ClearSelection();
    void SetSelectionListener(SelectionListener* listener) { listener_ = listener; }

    // Solver ---------------------------------------------------------------------------------------------------------
    // The solver works, or the sketch is closed and its windows are about to go: nothing else may change it.
    bool IsBusy() const { return solving_.IsBusy() || data_.IsNull(); }
    bool CanCalculate() const { return !IsIncremental() && !IsBusy() && GetIndex().constraints > 0; }
    void Calculate() { solving_.Calculate(); }
    void StopSolver() { solving_.StopSolver(); }
    bool IsIncremental() const { return GetSolver(); }
    void SetIncremental(bool on) { solving_.SetIncremental(on); }
    bool MovesUnderConstraints() const { return solving_.MovesUnderConstraints(); }
    const SketchSolver* GetSolver() const { return solving_.GetSolver(); } // null without incremental solving

    // Script ---------------------------------------------------------------------------------------------------------
    bool IsRecording() const { return script_ != nullptr; }
    bool RecordScript(const QString& path);
    void EndScript();

    // Tools and dragging ---------------------------------------------------------------------------------------------
    void StartTool(std::unique_ptr<CDPKTestDraggingShape> tool) { tools_.Start(std::move(tool)); }
    void StopTools() { tools_.Stop(); }
    bool HasTools() const { return tools_.AreAtWork(); }
    // In the status bar: what to do next, unless something is being drawn.
    void ShowReady();
    bool IsCreating() const { return tools_.IsCreating(); }
    bool IsDrawingSpline() const { return tools_.IsDrawingSpline(); }
    bool SnapsToPoint() const { return snap_; }
    void DragBegin(const TDF_Label& label, double x, double y) { tools_.DragBegin(label, x, y); }
    void DragMove(double x, double y) { tools_.DragMove(x, y); }
    void DragEnd() { tools_.DragEnd(); }
    // Every command begins so.
    void LetGo() { tools_.LetGo(); }

private:
    friend class SketchTools;
    friend class SketchSolving;

    void AddCommand(int command, std::function<void()> run, std::function<void(desktop::CommandState&)> update = {});
    void AddFileCommands();
    void AddEditCommands();
    void AddSolvingCommands();
    void AddToolCommands();
    template <class... About>
    void Notify(HintCode code, const About&... about) {
        UpdateAllViews(nullptr, SketchHint(code, about...));
    }
    // Lets all who follow the sketch know: views, script and a living solver. Of a removal best before the attributes
    // go.
    enum class Change { Added, Removed, Valued };
    void Tell(Change change, const TDF_Label& label);
    void ShowPrompt(int text);

    void TakeData(const Handle(TDocStd_Document) & data);
    bool RepairSketch();
    bool RepairArc(const TDF_Label& object);
    void StartAnew(const std::function<void()>& change);
    // The same where a command is known to have worked: only what it touched is told.
    void Return(const std::vector<TDF_Label>& touched, const std::function<void()>& apply);

    void FillConstraint(const TDF_Label& label, const CDPKTestConstrProp& type, double value,
                        const std::vector<ConstraintArgument>& arguments);
    bool ReplaceEdited(const TDF_Label& object, const TopoDS_Shape& old, const TopoDS_Shape& shape, const QString& name,
                       const std::vector<TopoDS_Shape>& oldParts);
    void SolveAfterEdit();
    TDF_Label AddRigidSetLabel();
    void AddMember(const TDF_Label& set, const TDF_Label& member);

    int TakeImported(DPK_SolverEx& imported); // how many objects had to be left out

    // What would otherwise be looked for in the whole sketch at every question.
    struct Index {
        std::unordered_map<TDF_Label, TDF_Label, LabelHash> memberships; // by member
        int constraints = 0;
    };
    Index& GetIndex() const;

    Handle(TDocStd_Document) data_;
    mutable std::optional<Index> index_; // none: look anew
    TDF_Label sketch_;
    TopoDS_Face face_;
    int shapeCounter_ = 0;
    int partCounter_ = 1;
    int setCounter_ = 1;

    std::vector<TDF_Label> selection_; // in the order of selecting
    TDF_LabelMap selected_;
    SelectionListener* listener_ = nullptr;
    std::unique_ptr<ScriptRecorder> script_;
    ShakeMaxima shake_;

    SketchSolving solving_{*this};
    SketchTools tools_{*this};
    bool snap_ = false;
};
