// Pools, nested jobs and profiles; how values are written and which calendar counts.

#include "scheduler/ui/common/itemKinds.h"
#include "scheduler/ui/dialogs/CScrollDialog.h"
#include "scheduler/ui/dialogs/CountField.h"
#include "scheduler/ui/dialogs/DateField.h"
#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/dialogs/fields.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QVBoxLayout>

#include <unordered_map>
#include <unordered_set>

namespace {

// Upper limits of the fields below: digits after the point, solutions, and years.
constexpr int mostDigits = 15, mostSolutions = 1000, longestHorizon = 100;

// Digits after the point, shown as the precision they stand for: 0.001. Below zero: none.
class PrecisionField : public QSpinBox {
public:
    // The text can't be typed, only stepped through, because the line edit is read-only.
    // setValue() moves digits into the range, so with fewest = 1 a stored 0 is shown as 0.1.
    PrecisionField(int fewest, int digits) {
        setRange(fewest, mostDigits);
        setValue(digits);
        lineEdit()->setReadOnly(true);
    }

protected:
    // 3 gives "0.", two zeros and "1", so 0.001; 0 gives 1.
    QString textFromValue(int digits) const override {
        if (digits < 0) return QStringLiteral("---");
        return digits == 0 ? QStringLiteral("1") : QStringLiteral("0.") + QString(digits - 1, QLatin1Char('0')) + '1';
    }
    // Inverse of textFromValue(): "0.001" has 5 characters, less the 2 of "0." makes 3; "1" gives
    // 0 and "---" gives -1.
    int valueFromText(const QString& text) const override {
        return text.startsWith(QLatin1Char('-')) ? -1 : text.size() > 2 ? int(text.size()) - 2 : 0;
    }
    // The inherited check expects whole numbers and would turn down "---" or "0.001".
    QValidator::State validate(QString&, int&) const override { return QValidator::Acceptable; }
};

class QXUIPoolPropertiesDlg : public CScrollDialog {
public:
    QXUIPoolPropertiesDlg(IQXResourcePool& edited, IQXProject& project, bool readOnly)
        : CScrollDialog(QStringLiteral("Resource Pool's Properties")), edited_(edited), name_(new NameField(edited)) {
        std::unordered_set<const IQXResource*> members;
        for (const IQXResource& resource : edited.getResources()) members.insert(&resource);
        ObjectEntries entries;
        for (IQXResource& resource : project.getResources())
            entries.push_back({&resource, nameOf(&resource), ikResource, members.count(&resource) > 0});
        list_ = new CheckList(std::move(entries), readOnly);

        auto* form = new QFormLayout(content());
        form->addRow(QStringLiteral("&Name"), name_);
        form->addRow(QStringLiteral("&Content"), list_);
        setReadOnly(readOnly);
        name_->setFocus();
    }

protected:
    void OnOK() override {
        name_->check();
        // Stands before the attaching, so a refused name leaves the memberships as they were.
        name_->store();
        // wasChecked is the membership when the dialog opened, so an untouched resource is neither
        // attached twice nor detached.
        list_->forEach([this](const ObjectEntry& entry, int, bool wasChecked) {
            if (entry.checked == wasChecked) return;
            auto& resource = dynamic_cast<IQXResource&>(*entry.object);
            entry.checked ? edited_.attachResource(resource) : edited_.detachResource(resource);
        });
    }

private:
    IQXResourcePool& edited_;
    NameField* name_;
    CheckList* list_;
};

// The jobs that hold the given one at any depth.
std::unordered_set<const IQXJob*> ancestorsOf(const IQXJob& job, const IQXProject& project) {
    // Jobs list their children, but the search goes upwards, so the links are turned round first.
    // It is a multimap because a job may be nested in several parents.
    std::unordered_multimap<const IQXJob*, const IQXJob*> parents;
    for (const IQXJob& parent : project.getJobs())
        for (const IQXJob& child : parent.getJobs()) parents.emplace(&child, &parent);
    std::unordered_set<const IQXJob*> found;
    std::vector<const IQXJob*> open = {&job};
    while (!open.empty()) {
        // The key is read before pop_back() removes it. The iterators point into parents, so
        // pushing onto open inside the loop doesn't disturb them.
        const auto [first, last] = parents.equal_range(open.back());
        open.pop_back();
        // insert() reports true the first time a job is met, so each job found is pushed once and
        // the search ends even if the links form a circle. If A holds B and B holds C, a search
        // from C finds B, then A.
        for (auto link = first; link != last; ++link)
            if (found.insert(link->second).second) open.push_back(link->second);
    }
    return found;
}

class QXUINestedJobsDlg : public CScrollDialog {
public:
    QXUINestedJobsDlg(IQXJob& parent, IQXProject& project, bool readOnly)
        : CScrollDialog(QStringLiteral("Nested jobs for \"%1\"").arg(nameOf(&parent))),
          parent_(parent),
          tight_(new QCheckBox(QStringLiteral("&Tight"))) {
        // Ancestors are left out of the list along with the job itself: nesting one of them would
        // make a job contain itself.
        const auto ancestors = ancestorsOf(parent, project);
        std::unordered_set<const IQXJob*> children;
        for (const IQXJob& child : parent.getJobs()) children.insert(&child);
        ObjectEntries entries;
        for (IQXJob& job : project.getJobs())
            if (&job != &parent && !ancestors.count(&job))
                entries.push_back({&job, nameOf(&job), ikJob, children.count(&job) > 0});
        list_ = new CheckList(std::move(entries), readOnly);
        tight_->setChecked(parent.isTightSubjobs());

        auto* layout = new QVBoxLayout(content());
        layout->setContentsMargins({});
        auto* label = new QLabel(QStringLiteral("Nested &Jobs"));
        label->setBuddy(list_);
        layout->addWidget(label);
        layout->addWidget(list_);
        layout->addWidget(tight_);
        setReadOnly(readOnly);
        list_->setFocus();
    }

protected:
    void OnOK() override {
        list_->forEach([this](const ObjectEntry& entry, int, bool wasChecked) {
            if (entry.checked == wasChecked) return;
            auto& job = dynamic_cast<IQXJob&>(*entry.object);
            entry.checked ? parent_.attachJob(job) : parent_.detachJob(job);
        });
        if (tight_->isChecked() != parent_.isTightSubjobs()) parent_.setTightSubjobs(tight_->isChecked());
    }

private:
    IQXJob& parent_;
    CheckList* list_;
    QCheckBox* tight_;
};

class QXUIProfileDlg : public CScrollDialog {
public:
    QXUIProfileDlg(IQXProfile& edited, bool readOnly)
        : CScrollDialog(QStringLiteral("Profile properties")),
          edited_(edited),
          name_(new NameField(edited)),
          solutions_(new CountField(0, mostSolutions, edited.getMaxSolutions())),
          accuracy_(new PrecisionField(1, edited.getAccuracyDigits())) {
        ObjectEntries entries;
        // These entries have no object; a row is tied to its heuristic by position, which OnOK()
        // uses to find it again.
        for (const IQXEnumValue& heuristic : edited.getHeuristics().getValues())
            entries.push_back({nullptr, toQString(heuristic.getName()), 0, heuristic.getState()});
        heuristics_ = new CheckList(std::move(entries), readOnly);
        heuristics_->setSpacing(2); // no images keep the rows apart
        // Five rows high whatever their number, in place of the 7 to 20 rows of
        // CheckList::sizeHint(); the rest is reached by scrolling.
        heuristics_->setFixedHeight(heuristics_->sizeHintForRow(0) * 5);
        // Read back from the field, not from the profile: if the range changed the value on
        // display, that doesn't count as the user's edit and isn't written.
        shownAccuracy_ = accuracy_->value();

        auto* form = new QFormLayout(content());
        form->addRow(QStringLiteral("&Name"), name_);
        form->addRow(QStringLiteral("&Heuristics set"), heuristics_);
        form->addRow(QStringLiteral("&Solutions number limit"), solutions_);
        form->addRow(QStringLiteral("&Accuracy"), accuracy_);
        setReadOnly(readOnly);
        name_->setFocus();
    }

protected:
    void OnOK() override {
        name_->check();
        // Read before store(), so that a count the field turns down leaves the name unwritten too.
        const int solutions = solutions_->read();
        name_->store();
        heuristics_->forEach([this](const ObjectEntry& entry, int index, bool wasChecked) {
            // index is the row, and thus the position in getValues(); setHeuristic() is given the
            // heuristic's own getIndex(), which needn't be the same number.
            const IQXEnumValue& heuristic = *edited_.getHeuristics().getValues().getAt(index);
            if (entry.checked != wasChecked)
                edited_.setHeuristic(TQXHeuristicType(heuristic.getIndex()), entry.checked);
        });
        if (solutions != edited_.getMaxSolutions()) edited_.setMaxSolutions(solutions);
        if (accuracy_->value() != shownAccuracy_) edited_.setAccuracyDigits(accuracy_->value());
    }

private:
    IQXProfile& edited_;
    NameField* name_;
    CheckList* heuristics_;
    CountField* solutions_;
    PrecisionField* accuracy_;
    int shownAccuracy_;
};

// The two radio buttons share a parent, so one switches the other off and use_ alone tells the
// choice.
class QXUIProjectCalendarDlg : public CScrollDialog {
public:
    explicit QXUIProjectCalendarDlg(CalendarUsage& edited)
        : CScrollDialog(QStringLiteral("Project's Calendar Properties")),
          edited_(edited),
          use_(new QRadioButton(QStringLiteral("U&se calendar"))),
          file_(new QLineEdit(edited.file)),
          origin_(new DateField(edited.origin, ProjectTime::getDatePattern())),
          unit_(new QComboBox),
          horizon_(new CountField(1, longestHorizon, edited.horizonYears)) {
        file_->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
        // Row and TimeUnit are used as one number, here and in OnOK(). That needs the list to
        // start with the unit of value 0 and to skip none.
        for (int unit = tuSecond; unit <= tuDay; ++unit) unit_->addItem(desktop::GetText(txSecond + unit));
        // A unit past days has no row, so nothing is chosen, and OnOK() then keeps the unit as it
        // was.
        unit_->setCurrentIndex(edited.unit);
        auto* browse = new QPushButton(QStringLiteral("&Browse"));
        connect(browse, &QPushButton::clicked, this, [this] {
            const QString path = desktop::AskOpenFile({QStringLiteral("Scheduler Calendar"),
                                                       QStringLiteral("Scheduler Calendar (*.cld);;All (*)"),
                                                       QStringLiteral(".cld"), file_->text()});
            if (!path.isEmpty()) file_->setText(path);
        });

        auto* none = new QRadioButton(QStringLiteral("&No calendar used"));
        (edited.used ? use_ : none)->setChecked(true);
        auto* group = new QGroupBox(QStringLiteral("Calendar Usage"));
        // Set by hand, because toggled isn't connected yet when the buttons get their first state.
        group->setEnabled(edited.used);
        connect(use_, &QRadioButton::toggled, group, &QWidget::setEnabled);
        auto* form = new QFormLayout(group);
        auto* place = new QHBoxLayout;
        place->addWidget(file_, 1);
        place->addWidget(browse);
        form->addRow(QStringLiteral("Calendar &file name"), place);
        // addRow() sets no buddy for a row that is a layout, so Alt+F would lead nowhere without
        // this.
        static_cast<QLabel*>(form->labelForField(place))->setBuddy(file_);
        form->addRow(QStringLiteral("Origin &date"), origin_);
        form->addRow(QStringLiteral("Time &unit"), unit_);
        form->addRow(QStringLiteral("&Infinity (years)"), horizon_);

        auto* layout = new QVBoxLayout(content());
        layout->addWidget(none);
        layout->addWidget(use_);
        layout->addWidget(group);
        (edited.used ? use_ : none)->setFocus();
    }

protected:
    void OnOK() override {
        // The path may stay blank as long as no calendar is used.
        if (use_->isChecked() && file_->text().trimmed().isEmpty())
            Refuse(file_, QStringLiteral("Choose a calendar. File > New > Calendar makes one."));
        // Both fields are read before the first assignment, so if one is refused, edited_ keeps
        // all its old values.
        const QDateTime origin = origin_->read();
        const int horizon = horizon_->read();
        // The other settings are stored even when no calendar is used, so they are there the next
        // time the dialog opens on them.
        edited_.used = use_->isChecked();
        edited_.file = file_->text();
        edited_.origin = origin;
        if (unit_->currentIndex() >= 0) edited_.unit = TimeUnit(unit_->currentIndex()); // a file may count months
        edited_.horizonYears = horizon;
    }

private:
    CalendarUsage& edited_;
    QRadioButton* use_;
    QLineEdit* file_;
    DateField* origin_;
    QComboBox* unit_;
    CountField* horizon_;
};

} // namespace

bool runPoolProperties(IQXResourcePool& edited, IQXProject& project, bool readOnly) {
    return QXUIPoolPropertiesDlg(edited, project, readOnly).exec() == QDialog::Accepted;
}

bool runNestedJobs(IQXJob& parent, IQXProject& project, bool readOnly) {
    return QXUINestedJobsDlg(parent, project, readOnly).exec() == QDialog::Accepted;
}

bool runProfileProperties(IQXProfile& edited, bool readOnly) {
    return QXUIProfileDlg(edited, readOnly).exec() == QDialog::Accepted;
}

bool runPrecision(int& absoluteDigits, int& relativeDigits) {
    class QXUIPrecisionDlg : public CScrollDialog {
    public:
        // -1 as the lowest value makes "---" available, which the profile's accuracy field,
        // starting at 1, doesn't offer.
        QXUIPrecisionDlg(int absoluteDigits, int relativeDigits)
            : CScrollDialog(QStringLiteral("Value format setting")),
              absolute(new PrecisionField(-1, absoluteDigits)),
              relative(new PrecisionField(-1, relativeDigits)) {
            auto* group = new QGroupBox(QStringLiteral("Precision"));
            auto* form = new QFormLayout(group);
            form->addRow(QStringLiteral("&Absolute"), absolute);
            form->addRow(QStringLiteral("&Relative"), relative);
            (new QVBoxLayout(content()))->addWidget(group);
            absolute->setFocus();
        }
        PrecisionField *absolute, *relative;
    };
    // Named rather than temporary, because its fields are read after exec() has returned.
    QXUIPrecisionDlg dialog(absoluteDigits, relativeDigits);
    // On Cancel both references keep their values.
    if (dialog.exec() != QDialog::Accepted) return false;
    absoluteDigits = dialog.absolute->value();
    relativeDigits = dialog.relative->value();
    return true;
}

// The dialog writes to usage in OnOK() alone, so after Cancel it is as it was.
bool runCalendarUsage(CalendarUsage& usage) { return QXUIProjectCalendarDlg(usage).exec() == QDialog::Accepted; }
