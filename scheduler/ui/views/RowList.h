#pragma once
// The rows of one pane row: top rows for jobs, or for resources, quantities and discretes, and below an open one who
// uses what.
//
// Model objects die right after their hint, and a schedule that is taken over brings thousands of hints. So follow()
// only finds the rows of the object by an index and forgets or exchanges it there; refresh(), once for a round of
// events, takes out dead rows and lists the nested ones anew. Rows that stay are the same records afterwards, so the
// selection stays on its object; when that is gone, the next row has it.

#include "scheduler/ui/session/hints.h"
#include "scheduler/ui/views/QXUIViewsObject.h"

#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

// Has an object of the type a row of its own there?
bool isTopRow(TQXObjectType type, PaneKind kind);

class RowList {
public:
    void fill(PaneKind kind, IQXProject* project, IQXSolution* solution);
    // The same rows in another session.
    void attach(IQXProject* project, IQXSolution* solution) {
        project_ = project;
        solution_ = solution;
    }
    void clear();

    int getCount() const { return int(rows_.size()); }
    int countTopRows() const;
    const QXUIViewsObject* getAt(int row) const;
    IQXObject* getObject(int row) const;
    QXUIViewsObject::State getState(int row) const;
    int getSelected() const { return selected_; }
    void select(int row);
    int getTop() const { return top_; }
    void setTop(int row) { top_ = row; }

    void open(int row);
    void close(int row);

    void follow(const ModelHint& hint);
    void refresh();

private:
    using Record = std::unique_ptr<QXUIViewsObject>;
    using Records = std::vector<Record>;

    Records makeNested(IQXObject& object) const;
    bool hasNested(IQXObject& object) const;
    void add(IQXObject& object, int kind);
    void remember(QXUIViewsObject& record);
    void exchange(const IQXObject* old, IQXObject* now);
    void takeOver(std::span<Record> rows);
    void listAnew(IQXObject& object, std::span<Record> before);

    PaneKind kind_ = JobsRow;
    IQXProject* project_ = nullptr;
    IQXSolution* solution_ = nullptr;
    Records rows_;
    std::unordered_multimap<const IQXObject*, QXUIViewsObject*> byObject_;
    int selected_ = -1;
    int top_ = 0;
    bool stale_ = false;
    bool nestedStale_ = false;
};
