#pragma once
// What the outline of a sketch has to show, line by line. Branches are closed until somebody opens them.
//
// The lines are read from the document when they are next needed after a change, so there is nothing that could get out
// of step.

#include "sketch/app/CDPKTestDoc.h"
#include "sketch/program/outline_texts.h"

#include <QPointer>

#include <unordered_set>

struct OutlineLine {
    enum class Branch { None, Closed, Open };

    TDF_Label label; // null: one of the two main branches
    OutlineKind branchKind = OutlineKind::Geometry;
    int depth = 0;
    Branch branch = Branch::None;
};

class OutlineLines {
public:
    void SetSketch(const CDPKTestDoc* sketch); // null: there is nothing to show
    const CDPKTestDoc* GetSketch() const { return sketch_; }

    const std::vector<OutlineLine>& Get();
    void Forget(); // they have to be read anew
    bool AreRead() const { return areRead_; }
    OutlineText Describe(int line);
    int Find(const TDF_Label& label); // -1: it is below a closed branch

    void Open(int line);
    void Close(int line);
    bool IsOpen(const TDF_Label& label) const { return open_.contains(label); }

private:
    void Read();
    void AddBranch(OutlineKind kind, const std::vector<TDF_Label>& children);
    void AddLines(const TDF_Label& parent, std::vector<TDF_Label> children, int depth);

    QPointer<const CDPKTestDoc> sketch_;
    std::vector<OutlineLine> lines_;
    bool areRead_ = false;
    const TDocStd_Document* data_ = nullptr; // to which the open labels belong
    std::unordered_set<TDF_Label, LabelHash> open_;
    std::unordered_set<int> closedBranches_; // kinds
};
