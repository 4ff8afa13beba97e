// The arguments of a constraint or a goal.

#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/common/itemKinds.h"
#include "scheduler/ui/dialogs/CScrollDialog.h"
#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/dialogs/fields.h"
#include "scheduler/ui/dialogs/valueRows.h"

#include <QFormLayout>
#include <QVBoxLayout>

#include <unordered_set>

namespace {

// Object kinds without a case of their own are reported as a missing variable, which is right for
// otVariable.
int missingText(TQXObjectType kind) {
    switch (kind) {
    case otJob:
        return txJobArgMissing;
    case otResource:
        return txResourceArgMissing;
    case otResourcePool:
        return txPoolArgMissing;
    case otQuantity:
        return txQuantityArgMissing;
    default:
        return txVariableMissing;
    }
}

// Everything in the project that an argument of that kind can stand for.
ObjectEntries candidates(TQXObjectType kind, IQXProject& project) {
    // Variables have no case here, so for them the result is empty. QXUIConstrArgsDlg adds them
    // itself, since it has to say whether the main job's slots belong among them.
    ObjectEntries entries;
    switch (kind) {
    case otJob:
        addObjects(entries, project.getJobs(), ikJob);
        break;
    case otResource:
        addObjects(entries, project.getResources(), ikResource);
        break;
    case otResourcePool:
        addObjects(entries, project.getResourcePools(), ikPool);
        break;
    case otQuantity:
        addObjects(entries, project.getQuantities(), ikQuantity);
        break;
    default:
        break;
    }
    return entries;
}

QString descriptionOf(const IQXParameter& parameter) {
    const QString description = toQString(parameter.getDescr());
    return description.isEmpty() ? nameOf(&parameter) : description;
}

// Builds one row for each argument, with a value field, a choice or an object box depending on the
// parameter's type. OK writes straight into the statement, because checkArgs can judge the
// arguments only there, and so each change is recorded with a step that reverses it.
class QXUIConstrArgsDlg : public CScrollDialog {
public:
    // With the main job, its slots stand among the variables.
    QXUIConstrArgsDlg(IQXStatement& edited, QXUISession& session, bool withMainJob)
        : CScrollDialog(nameOf(&edited.getBaseClass())), edited_(edited) {
        IQXProject& project = *session.getProject();
        auto* form = new QFormLayout(content());
        form->setRowWrapPolicy(QFormLayout::WrapLongRows);
        for (IQXArg& arg : edited.getArgs()) {
            const IQXParameter* parameter = arg.getParameter();
            // An argument without a parameter gets no row, so an index into rows_ is not an index
            // into the statement's arguments.
            if (!parameter) continue;
            const QString label = descriptionOf(*parameter);
            Row row{arg, *parameter};
            if (parameter->getType() == ptValue) {
                // The values of this one constraint class are edited as durations, all others as
                // common values.
                const bool isLag = edited.getBaseClass().getID() == idJobOrderCC;
                row.value = addValueRow(*form, label, arg.getValue(), isLag ? vkDuration : vkCommon, session.getTime());
            } else if (parameter->getType() == ptEnum) {
                row.choice = new QComboBox;
                // A parameter may come without its enum. The box then stays empty, and check()
                // refuses it as a missing choice.
                if (const IQXEnum* choices = parameter->getEnum())
                    for (const IQXEnumValue& each : choices->getValues()) addChoice(*row.choice, each);
                // findData gives -1 when the stored index is not among the choices. The box then
                // starts with nothing chosen, and the user must pick something before OK goes
                // through.
                row.choice->setCurrentIndex(row.choice->findData(arg.getValue().asInt()));
                form->addRow(label, row.choice);
            } else {
                ObjectEntries entries = candidates(parameter->getSubType(), project);
                IQXJob& mainJob = project.getMainJob();
                if (parameter->getSubType() == otJob)
                    entries.insert(entries.begin(), {&mainJob, nameOf(&mainJob), ikProject});
                if (parameter->getSubType() == otVariable) addVariables(entries, project, withMainJob, true, {});
                row.object = new ObjectBox;
                row.object->setEntries(std::move(entries), arg.getObject());
                form->addRow(label, row.object);
            }
            // The row holds references and plain pointers, so the copy in rows_ means the same
            // argument and the same widgets. The widgets belong to the form.
            rows_.push_back(row);
        }
        if (!rows_.empty()) rows_.front().field()->setFocus(Qt::TabFocusReason);
    }

protected:
    // Whether the arguments make sense together shows only once they are in; if not, the old ones come back.
    void OnOK() override {
        std::vector<std::optional<TIValue>> values;
        // All rows are checked before the first argument is written, so a missing entry is refused
        // while the statement is still untouched. values keeps the order of rows_, and the loop
        // below uses one index for both.
        for (const Row& row : rows_) values.push_back(check(row));

        std::vector<std::function<void()>> undo;
        for (std::size_t i = 0; i < rows_.size(); ++i) {
            IQXArg& arg = rows_[i].arg;
            if (values[i]) {
                // The old value is copied into the step before the new one is tried, so a refused
                // argument is restored along with those before it. The capture refers to the
                // argument itself, which outlives the loop's pass.
                undo.push_back([&arg, old = arg.getValue()] { arg.setValue(old); });
                if (!arg.setValue(*values[i])) takeBack(undo, rows_[i].field());
            } else if (rows_[i].object && rows_[i].object->isTouched()) {
                undo.push_back([&arg, old = arg.getObject()] { arg.setObject(old); });
                if (!arg.setObject(rows_[i].object->get<IQXObject>())) takeBack(undo, rows_[i].field());
            }
        }
        // The combination is wrong and not a single field, so none is named.
        if (!edited_.checkArgs()) takeBack(undo, nullptr);
    }

private:
    // Ties an argument to the widget that edits it. The constructor sets exactly one of the three
    // pointers, and field() and check() rely on that.
    struct Row {
        IQXArg& arg;
        const IQXParameter& parameter;
        // One of them.
        ValueRow* value = nullptr;
        QComboBox* choice = nullptr;
        ObjectBox* object = nullptr;

        // The cast gives the branches of the conditional a common type, since QComboBox and
        // ObjectBox pointers differ.
        QWidget* field() const { return value ? value->getField() : choice ? choice : static_cast<QWidget*>(object); }
    };

    static void addChoice(QComboBox& box, const IQXEnumValue& value) {
        const QString name = toQString(value.getName()), description = toQString(value.getDescr());
        // A name "FS" with the description "Finish to start" is shown as "FS - Finish to start",
        // and without a description as "FS". The item's data is the enum index, which check()
        // reads back.
        box.addItem(description.isEmpty() ? name : name + QStringLiteral(" - ") + description, value.getIndex());
    }

    // The new value, if there is one. Refuses what is missing.
    static std::optional<TIValue> check(const Row& row) {
        if (row.value) return row.value->read();
        if (row.choice) {
            if (row.choice->currentIndex() < 0) Refuse(row.choice, desktop::GetText(txChoiceMissing));
            const int chosen = row.choice->currentData().toInt();
            // Choosing what is stored already counts as no change: with 2 stored, 2 gives nothing
            // and 3 gives TIValue(3). OnOK then neither sets the argument nor records a step.
            return chosen == row.arg.getValue().asInt() ? std::nullopt : std::optional(TIValue(chosen));
        }
        // This applies to untouched boxes too, so an argument that had no object before can't be
        // left without one.
        if (row.object->currentIndex() < 0)
            Refuse(row.object, desktop::GetText(missingText(row.parameter.getSubType())));
        // An object doesn't fit the returned value. OnOK fetches it from the box itself.
        return std::nullopt;
    }

    [[noreturn]] static void takeBack(const std::vector<std::function<void()>>& undo, QWidget* field) {
        showRefusal();
        // Backwards, so that the statement passes through the same states in reverse. If A went
        // from 5 to 7 and then B from 3 to 4, B returns to 3 first and A to 5 after it.
        for (auto step = undo.rbegin(); step != undo.rend(); ++step) (*step)();
        // The text is empty because showRefusal has already told the user. Refuse doesn't return,
        // which ends OnOK as well.
        Refuse(field, {});
    }

    IQXStatement& edited_;
    std::vector<Row> rows_;
};

// For a statement about any number of objects of one kind.
class QXUIConstrMultiArgsDlg : public CScrollDialog {
public:
    QXUIConstrMultiArgsDlg(IQXStatement& edited, IQXProject& project, bool readOnly)
        : CScrollDialog(nameOf(&edited.getBaseClass())), edited_(edited) {
        // The first parameter of the base class speaks for all arguments. If it is missing or
        // doesn't take objects, the list stays empty.
        const IQXParameter* parameter = edited.getBaseClass().getParameters().getAt(0);
        ObjectEntries entries;
        if (parameter && parameter->getType() == ptObject) entries = candidates(parameter->getSubType(), project);
        std::unordered_set<const IQXObject*> present;
        for (const IQXArg& arg : edited.getArgs()) present.insert(arg.getObject());
        // Entries are matched with the present arguments by the identity of their objects, not by
        // name.
        for (ObjectEntry& entry : entries) entry.checked = present.count(entry.object) > 0;

        list_ = new CheckList(std::move(entries), readOnly);
        auto* layout = new QVBoxLayout(content());
        layout->setContentsMargins({});
        layout->addWidget(list_);
        list_->setFocus();
        setReadOnly(readOnly);
    }

protected:
    void OnOK() override {
        // Without a change the arguments are not rebuilt at all.
        if (!list_->isTouched()) return;
        // The arguments aren't compared one by one: after initArgs, each checked entry asks for an
        // argument of its own, in the order of the list.
        edited_.initArgs();
        list_->forEach([this](const ObjectEntry& entry, int, bool) {
            if (!entry.checked) return;
            IQXArg* arg = edited_.addArg();
            // A null from addArg is treated like an object that was turned down.
            if (arg && arg->setObject(entry.object)) return;
            showRefusal();
            Refuse(list_, {});
        });
    }

private:
    IQXStatement& edited_;
    CheckList* list_;
};

} // namespace

bool runStatementArgs(IQXStatement& edited, QXUISession& session, bool isGoal, bool readOnly) {
    // Goals may refer to the slots of the main job, so isGoal decides whether these are offered.
    QXUIConstrArgsDlg dialog(edited, session, isGoal);
    dialog.setReadOnly(readOnly);
    return dialog.exec() == QDialog::Accepted;
}

bool runStatementList(IQXStatement& edited, QXUISession& session, bool readOnly) {
    return QXUIConstrMultiArgsDlg(edited, *session.getProject(), readOnly).exec() == QDialog::Accepted;
}

bool runConstraint(IQXStatement& edited, QXUISession& session, bool readOnly) {
    // Statements of type stList take a checklist of objects, and all others a row for each
    // argument. A constraint is never a goal, hence the false.
    return edited.getBaseClass().getType() == stList ? runStatementList(edited, session, readOnly)
                                                     : runStatementArgs(edited, session, false, readOnly);
}
