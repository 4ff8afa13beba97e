#pragma once
// Fields that the dialogs on model objects share: a name, a box to choose an object, and a list to mark objects. The
// lists find an entry by its first letters and stay quick with tens of thousands of entries.

#include "scheduler/model/model.h"
#include "scheduler/ui/common/text.h"

#include <QComboBox>
#include <QLineEdit>
#include <QListView>

#include <functional>
#include <optional>
#include <vector>

class ObjectModel;

class NameField : public QLineEdit {
public:
    explicit NameField(IQXComponent& named);

    // Refuses an empty name.
    void check();
    // Refuses what the model refuses; so it comes first of all that is written.
    void store();

private:
    IQXComponent& named_;
    QString shown_;
};

struct ObjectEntry {
    IQXObject* object = nullptr;
    QString text;
    int image = 0; // of objectImages.h; 0: none
    bool checked = false;
};
using ObjectEntries = std::vector<ObjectEntry>;

// The objects of a container by their names: all of them, or those that pass the test.
template <class Container, class Test>
void addObjects(ObjectEntries& entries, Container& objects, int image, Test test) {
    for (auto& object : objects)
        if (test(object)) entries.push_back({&object, nameOf(&object), image});
}
template <class Container>
void addObjects(ObjectEntries& entries, Container& objects, int image) {
    addObjects(entries, objects, image, [](const auto&) { return true; });
}
// The slots of every job, resource and quantity as "Job1.Start", then the variables of the project. Texts are left out
// of the slots. Without a kind: all kinds.
void addVariables(ObjectEntries& entries, IQXProject& project, bool withMainJob, bool withPredefined,
                  std::optional<TQXVariableKind> kind);

class ObjectBox : public QComboBox {
public:
    ObjectBox();

    // Null chooses the entry without an object ("None"), if there is one. What is chosen already stays possible: it
    // gets an entry when it has none.
    void setEntries(ObjectEntries entries, const IQXObject* chosen);
    // Another entry than the first time is chosen.
    bool isTouched() const { return currentIndex() != shown_; }
    template <class T>
    T* get() const {
        return dynamic_cast<T*>(getObject());
    }

protected:
    void initStyleOption(QStyleOptionComboBox* option) const override;

private:
    IQXObject* getObject() const; // null also for "None"

    ObjectModel* model_;
    int shown_ = -1;
};

class CheckList : public QListView {
public:
    explicit CheckList(ObjectEntries entries, bool readOnly);
    QSize sizeHint() const override; // many jobs need more room than a few resources

    bool isTouched() const;
    void forEach(const std::function<void(const ObjectEntry& entry, int index, bool wasChecked)>& action) const;

private:
    ObjectModel* model_;
    std::vector<bool> shown_;
};
