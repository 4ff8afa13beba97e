#pragma once
// The tree of the workspace: projects, their folders and objects. It handles the commands on objects while it has the
// focus.
//
// Items are filled when they are opened. After changes one refresh, with the next round of events, compares what is
// open with the projects and keeps every item that still stands for the same thing, so selection, open branches and
// scrolling survive. No item keeps an object that is destroyed; an index finds all that have it.

#include "desktop/CommandTarget.h"
#include "desktop/menus.h"
#include "scheduler/ui/app/subtree.h"

#include <QHash>
#include <QTimer>
#include <QTreeWidget>

class QXUIDoc;

class QXUITree : public QTreeWidget, public desktop::CommandTarget {
public:
    QXUITree();

    void showWorkspace(QXUIDoc* workspace);
    void refreshSoon();
    void refreshNow(); // when something waits to be refreshed
    // Scrolls to the object's first item; the selection stays.
    void reveal(const IQXObject& object);
    void select(const IQXObject& object);
    void revealProject(const QXUISession& session);
    void forget(const IQXObject& object);
    void forgetProject(QXUISession& session);
    void exchange(const IQXObject& old, IQXObject& now);

    // The selected item. Everything is null or nothing without one.
    QXUISession* getSelectedProject();
    IQXObject* getSelectedObject();

    QSize sizeHint() const override;
    // Sideways only when an item begins out of sight: what somebody reads stays where it is.
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;

protected:
    void initViewItemOption(QStyleOptionViewItem* option) const override;
    void resizeEvent(QResizeEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool viewportEvent(QEvent* event) override;

private:
    struct Item : QTreeWidgetItem {
        TreeNode node;
        QXUISession* session = nullptr; // of a project's item
        bool isFilled = false;
        bool wasOpen = false; // before the branches closed for a while

        Item* above() const { return static_cast<Item*>(parent()); }
        Item* at(int index) const { return static_cast<Item*>(child(index)); }
        bool isEmpty() const { return above() && !node.object && node.kind == ikWorkspace; } // its object is gone
    };
    // The selected item with its surroundings, as commands need it.
    struct Selection {
        Item* item = nullptr;
        QXUISession* session = nullptr;
        IQXSolution* solution = nullptr;
        ItemKind kind = ikWorkspace;
        IQXObject* object = nullptr;
        IQXObject* context = nullptr;
        IQXObject* owner = nullptr; // the object, or the nearest one above a folder
        bool isIdle = false;

        bool inProject() const { return session && !solution; }
        bool mayChange() const { return inProject() && isIdle; }
        template <class T>
        T* as() const {
            return dynamic_cast<T*>(owner);
        }
    };
    Selection selection();
    Selection surroundingsOf(Item* item) const;
    static std::vector<desktop::MenuEntry> menuOf(const Selection& selected);

    void keepTop();
    void closeBranches();
    void openBranches();
    void fill(Item& item);
    void refreshProjects();
    void refresh(Item& item);
    void arrange(Item& item, const std::vector<TreeNode>& wanted);
    void insertItems(Item& parent, int at, std::vector<TreeNode> nodes);
    void show(Item& item, const TreeNode& node);
    void removeItem(Item* item);
    void forgetItems(Item& item); // takes it and what is below out of the index

    using Action = std::function<void(const Selection&)>;
    using Test = std::function<bool(const Selection&)>;
    void onObject(int command, Test enabled, Action run);
    void addItemCommands();
    void addPartCommands();
    void addSolutionCommands();

    QXUIDoc* workspace_ = nullptr;
    Item* root_ = nullptr;
    QMultiHash<const IQXObject*, Item*> items_;
    QTimer refreshTimer_;
    QPersistentModelIndex top_; // the first visible item before the changes that wait for a refresh
    bool isStale_ = false;
    int emptied_ = 0; // items whose objects are gone
};
