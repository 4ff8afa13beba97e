// Who uses what: jobs use resources, pools and discrete resources; jobs, resources and discrete resources consume
// quantities. One side of a usage is fixed, the other is chosen.

#include "scheduler/ui/common/itemKinds.h"
#include "scheduler/ui/common/usages.h"
#include "scheduler/ui/dialogs/CScrollDialog.h"
#include "scheduler/ui/dialogs/CountField.h"
#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/dialogs/fields.h"
#include "scheduler/ui/dialogs/valueRows.h"

#include <QCheckBox>
#include <QCoreApplication>
#include <QFormLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QRadioButton>

#include <limits>

namespace {

// A consumption: a constant, or what a variable says.
class AmountGroup : public QGroupBox {
public:
    // isVariable tells which of the two the usage has at the moment. It is kept in wasVariable_,
    // so that store() can recognize a switch from one to the other.
    AmountGroup(const QString& title, const IQXVariable* variable, bool isVariable, const TIValue& value,
                QXUISession& session)
        : QGroupBox(title),
          wasVariable_(isVariable),
          byVariable_(new QRadioButton(QStringLiteral("&Variable"))),
          byValue_(new QRadioButton(QStringLiteral("&Constant"))),
          variable_(new ObjectBox),
          value_(makeValueRow(title, value, vkVolume, session.getTime())) {
        ObjectEntries entries;
        addVariables(entries, *session.getProject(), false, false, vkVolume);
        variable_->setEntries(std::move(entries), variable);
        (isVariable ? byVariable_ : byValue_)->setChecked(true);
        const auto enable = [this] {
            variable_->setEnabled(byVariable_->isChecked());
            value_->setEnabled(byValue_->isChecked());
        };
        // Sets the first state by hand, since the signal is connected only afterwards.
        enable();
        // One connection is enough, because the two buttons exclude each other and a switch always
        // toggles this one.
        connect(byVariable_, &QRadioButton::toggled, this, enable);
        // eventFilter takes what it watches for one of these two buttons, so the filter must not
        // be installed on anything else.
        byVariable_->installEventFilter(this);
        byValue_->installEventFilter(this);

        auto* form = new QFormLayout(this);
        form->addRow(byVariable_, variable_);
        form->addRow(byValue_, value_);
    }

    // Refuses a missing variable, or reads the constant into read_ for store(). Only the checked
    // side is looked at. The dialogs call it before they change the usage, because it may refuse.
    void check() {
        if (byVariable_->isChecked() && !variable_->get<IQXVariable>())
            desktop::Dialog::Refuse(variable_, desktop::GetText(txVariableMissing));
        if (byValue_->isChecked()) read_ = value_->read();
    }
    // After the check.
    template <class Usage>
    void store(Usage& usage) const {
        // Writes only what differs, with the usage as it was when the dialog opened for
        // comparison. Relies on check() for a variable that isn't null.
        if (byVariable_->isChecked()) {
            if (!wasVariable_ || variable_->isTouched()) usage.setConsumptionVariable(*variable_->get<IQXVariable>());
        } else if (read_ || wasVariable_) {
            // Going from a variable to a constant must be written even if the number wasn't
            // edited, or the usage would keep its variable. With a constant of 5, an untouched
            // field writes nothing, an edit to 7 writes 7, and a switch from the variable writes
            // the 5 again.
            usage.setConsumptionValue(read_ ? *read_ : TIValue(usage.getConsumptionValue()));
        }
    }

protected:
    // Who presses the letter of a choice, or types with the focus on it, means the field beside it.
    bool eventFilter(QObject* watched, QEvent* event) override {
        const auto* key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        // Only letters and digits count as typing. Tab, the arrows and the space bar go on to the
        // button, which still works from the keyboard as usual.
        const bool isTyped = key && !key->text().isEmpty() && key->text().front().isLetterOrNumber();
        const bool isByLetter =
            event->type() == QEvent::FocusIn && static_cast<QFocusEvent*>(event)->reason() == Qt::ShortcutFocusReason;
        if (!isTyped && !isByLetter) return QGroupBox::eventFilter(watched, event);
        // Checking the button comes first, since it enables the field through the toggled signal,
        // and a disabled field can't take the focus.
        static_cast<QRadioButton*>(watched)->setChecked(true);
        QWidget* field = watched == byValue_ ? value_->getField() : variable_;
        field->setFocus(Qt::ShortcutFocusReason);
        // The key press is passed on, so the first character isn't lost: a 7 typed on the Constant
        // button goes to the value field. A focus event is simply consumed, as the focus has
        // already moved on.
        return !isTyped || QCoreApplication::sendEvent(field, event);
    }

private:
    bool wasVariable_;
    QRadioButton *byVariable_, *byValue_;
    ObjectBox* variable_;
    ValueRow* value_;
    // Filled by check() when the constant is chosen. Empty means that there is nothing new to
    // write.
    std::optional<TIValue> read_;
};

// What a solution found for the usage; blank fields when it has nothing for it.
template <class Usage>
TIValue amountOf(const Usage& usage, const IQXSolution* solution) {
    // Without a solution the usage's own amount is shown. With one, its amount for this usage
    // comes first, and failing that a value that has only the type, so that the usage's own amount
    // isn't taken for a result.
    if (!solution) return usage.getConsumptionValue();
    if (const TIValue* found = solution->findObject(usage)) return *found;
    return TIValue(usage.getConsumptionValue().getType());
}

// One side of a usage is fixed: who uses something, or what is used. The other is chosen here.
class UsageDialog : public CScrollDialog {
protected:
    // Only creates the two boxes. Each derived dialog fills them, puts them into its form and then
    // calls chooseOtherSide.
    explicit UsageDialog(const char* title)
        : CScrollDialog(QLatin1String(title)), user_(new ObjectBox), used_(new ObjectBox) {}

    // Once all fields are there.
    void chooseOtherSide(bool userIsFixed, bool readOnly) {
        // Opened from a job, for instance, the job box is locked and the resource box is open and
        // gets the focus; opened from a resource it is the other way round.
        user_->setEnabled(!userIsFixed);
        used_->setEnabled(userIsFixed);
        setReadOnly(readOnly);
        (userIsFixed ? used_ : user_)->setFocus();
    }

    // user_ is the side that uses or consumes, used_ the side that is taken.
    ObjectBox *user_, *used_;
};

// Appoints a resource or a pool to a job. Both kinds share one box, and the number of units and
// the arbitrary appointment apply to pools only. Power and volume depend on what is chosen there,
// so they are offered anew whenever it changes.
class QXUIResUsageDlg : public UsageDialog {
public:
    QXUIResUsageDlg(IQXResourceUsage& edited, IQXJob* job, IQXComponent* resource, bool jobIsFixed,
                    QXUISession& session, bool readOnly)
        : UsageDialog("Resource Usage"),
          edited_(edited),
          project_(*session.getProject()),
          name_(new NameField(edited)),
          exclusive_(new QCheckBox(QStringLiteral("&Exclusively"))),
          arbitrary_(new QCheckBox(QStringLiteral("&Arbitrary appointment"))),
          units_(new CountField(0, std::numeric_limits<int>::max(), std::max(edited.getQuantity(), 1))),
          powers_(new QGroupBox(QStringLiteral("Power Characteristics"))),
          power_(new ObjectBox),
          volume_(new ObjectBox) {
        // Has to come before showResource, which looks at what is chosen in used_.
        fillSides(job, resource);
        exclusive_->setChecked(edited.isExclusive());
        arbitrary_->setChecked(edited.isArbitrary());
        showResource(edited.getPower(), edited.getVolume());
        // Connected after the first filling, so that opening the dialog doesn't pass for a change
        // of the resource and wipe the power and volume just shown.
        connect(used_, &QComboBox::currentIndexChanged, this, [this] {
            showResource(nullptr, nullptr);
            isOtherResource_ = true;
        });

        auto* form = new QFormLayout(content());
        form->addRow(QStringLiteral("&Job"), user_);
        form->addRow(QStringLiteral("&Resource"), used_);
        form->addRow(QStringLiteral("A&ppointment"), name_);
        form->addRow(QStringLiteral("&Units"), units_);
        form->addRow(QString(), exclusive_);
        form->addRow(QString(), arbitrary_);
        auto* characteristics = new QFormLayout(powers_);
        characteristics->addRow(QStringLiteral("Po&wer"), power_);
        characteristics->addRow(QStringLiteral("&Volume"), volume_);
        form->addRow(powers_);

        chooseOtherSide(jobIsFixed, readOnly);
    }

protected:
    void OnOK() override {
        // get returns null if the chosen object is of another type, so at most one of pool and
        // resource is set. Both are null when nothing is chosen.
        auto* pool = used_->get<IQXResourcePool>();
        auto* resource = used_->get<IQXResource>();
        auto* job = user_->get<IQXJob>();
        auto* power = power_->get<IQXClassSlot>();
        auto* volume = volume_->get<IQXVariable>();
        if (!pool && !resource) Refuse(used_, desktop::GetText(txResourceMissing));
        // The field admits 0, which is refused in the next line with a text of its own. For a
        // single resource the units aren't read at all.
        const int units = pool ? units_->read() : 0;
        if (pool && units == 0) Refuse(units_, desktop::GetText(txUnitsMissing));
        if (!job) Refuse(user_, desktop::GetText(txJobMissing));
        // Power and volume come only as a pair. The None entry yields null, so both may be None,
        // but one without the other is refused.
        if (power && !volume) refusePlainly(volume_, txVolumeMissing);
        if (volume && !power) refusePlainly(power_, txPowerMissing);

        // All refusals in this method lie above. From here on the usage is changed, and each
        // setter runs only if its value differs.
        name_->store();
        // Units and the arbitrary appointment are written for a pool only. With a single resource
        // the usage keeps what it had there.
        if (pool) {
            if (pool != edited_.getResource()) edited_.setResource(pool);
            if (units != edited_.getQuantity()) edited_.setQuantity(units);
            if (arbitrary_->isChecked() != edited_.isArbitrary()) edited_.setArbitrary(arbitrary_->isChecked());
        } else if (resource != edited_.getResource()) {
            edited_.setResource(resource);
        }
        // A usage that had no job yet is only attached. Otherwise it leaves its old job before the
        // new one takes it.
        if (IQXJob* before = edited_.getJob(); before != job) {
            if (before) before->detachResource(edited_);
            job->attachResource(edited_);
        }
        // If the boxes are untouched and the resource is the same, power and volume stay as they
        // are. The flag is needed besides isTouched because a change of the resource refills both
        // boxes from the program and not by the user's hand.
        if (isOtherResource_ || power_->isTouched() || volume_->isTouched()) {
            if (power != edited_.getPower()) edited_.setPower(power);
            if (volume != edited_.getVolume()) edited_.setVolume(volume);
        }
        if (exclusive_->isChecked() != edited_.isExclusive()) edited_.setExclusive(exclusive_->isChecked());
    }

private:
    // A job that uses the resource already can't use it once more; a pool it can.
    void fillSides(IQXJob* job, IQXComponent* chosen) {
        // Null for a pool as well as for no choice, and then every job is offered, since a job may
        // use a pool repeatedly.
        const auto* taken = dynamic_cast<const IQXResource*>(chosen);
        ObjectEntries resources, jobs;
        // The edited usage is passed along so that it doesn't count against itself. If the job has
        // R1 through this usage and R2 through another, R1 stays in the list and R2 is left out.
        addObjects(resources, project_.getResources(), ikResource,
                   [&](const IQXResource& resource) { return !job || !isResourceUsedByJob(resource, *job, &edited_); });
        addObjects(resources, project_.getResourcePools(), ikPool);
        addObjects(jobs, project_.getJobs(), ikJob,
                   [&](const IQXJob& each) { return !taken || !isResourceUsedByJob(*taken, each, &edited_); });
        used_->setEntries(std::move(resources), chosen);
        user_->setEntries(std::move(jobs), job);
    }

    void showResource(const IQXClassSlot* power, const IQXVariable* volume) {
        auto* pool = used_->get<IQXResourcePool>();
        auto* resource = used_->get<IQXResource>();
        // Both fields mean something for a pool only, so they are locked for a single resource and
        // when nothing is chosen.
        units_->setEnabled(pool);
        arbitrary_->setEnabled(pool);

        // Stands first in both lists with a null object, so the user can take back a power or a
        // volume.
        const ObjectEntry none{nullptr, desktop::GetText(txNone), ikNone};
        ObjectEntries powers{none}, volumes{none};
        if (pool) addObjects(powers, pool->getPowerSlots(), ikVariable);
        if (resource) addObjects(powers, resource->getPowerSlots(), ikVariable);
        // The None entry is always there, so only a size above 1 means real slots: two slots make
        // 3, none makes 1. This is worked out before the lists are moved into the boxes.
        const bool hasPower = powers.size() > 1;
        // Without a power the volume has only None to offer, which keeps the pair consistent.
        if (hasPower) addVariables(volumes, project_, false, true, vkVolume);
        power_->setEntries(std::move(powers), power);
        volume_->setEntries(std::move(volumes), volume);
        powers_->setEnabled(hasPower);
    }

    // Explains the refusal in an information box first. Refuse then gets no text, only the field
    // concerned.
    [[noreturn]] static void refusePlainly(QWidget* field, int text) {
        showText(text, {}, desktop::BoxIcon::Information);
        Refuse(field, {});
    }

    IQXResourceUsage& edited_;
    IQXProject& project_;
    NameField* name_;
    QCheckBox *exclusive_, *arbitrary_;
    CountField* units_;
    QGroupBox* powers_;
    ObjectBox *power_, *volume_;
    bool isOtherResource_ = false; // or was meanwhile
};

// Appoints a discrete resource to a job, with an amount that is a constant or a variable. With a
// solution, the amount shown is the one found there.
class QXUIDResUsageDlg : public UsageDialog {
public:
    QXUIDResUsageDlg(IQXDiscreteUsage& edited, IQXJob* job, IQXDiscrete* discrete, bool jobIsFixed,
                     QXUISession& session, const IQXSolution* solution, bool readOnly)
        : UsageDialog("Discrete Resource Usage"),
          edited_(edited),
          name_(new NameField(edited)),
          amount_(new AmountGroup(QStringLiteral("Units"), edited.getConsumptionVariable(),
                                  edited.getType() == dutVariable, amountOf(edited, solution), session)) {
        IQXProject& project = *session.getProject();
        ObjectEntries discretes, jobs;
        // Each list leaves out what the other side, as given on opening, already has in use. The
        // usage being edited is passed along here too, so that its own partner remains on offer.
        addObjects(discretes, project.getDiscretes(), ikDiscrete,
                   [&](const IQXDiscrete& each) { return !job || !isDiscreteUsedByJob(each, *job, &edited); });
        addObjects(jobs, project.getJobs(), ikJob,
                   [&](const IQXJob& each) { return !discrete || !isDiscreteUsedByJob(*discrete, each, &edited); });
        used_->setEntries(std::move(discretes), discrete);
        user_->setEntries(std::move(jobs), job);

        auto* form = new QFormLayout(content());
        form->addRow(QStringLiteral("&Job"), user_);
        form->addRow(QStringLiteral("&Discrete Resource"), used_);
        form->addRow(QStringLiteral("&Appointment"), name_);
        form->addRow(amount_);
        // Comes last because read-only mode and the focus concern fields that must exist by then.
        chooseOtherSide(jobIsFixed, readOnly);
    }

protected:
    void OnOK() override {
        auto* discrete = used_->get<IQXDiscrete>();
        auto* job = user_->get<IQXJob>();
        if (!discrete) Refuse(used_, desktop::GetText(txResourceMissing));
        if (!job) Refuse(user_, desktop::GetText(txJobMissing));
        // May refuse too, so it stands before the first change to the usage.
        amount_->check();

        name_->store();
        if (discrete != edited_.getDiscrete()) edited_.setDiscrete(discrete);
        // The usage moves from the old job to the new one. Without an old job there is nothing to
        // detach.
        if (IQXJob* before = edited_.getJob(); before != job) {
            if (before) before->detachDiscrete(edited_);
            job->attachDiscrete(edited_);
        }
        amount_->store(edited_);
    }

private:
    IQXDiscreteUsage& edited_;
    NameField* name_;
    AmountGroup* amount_;
};

// Lets a job, a resource or a discrete resource consume a quantity. Unlike the other two dialogs
// it has no name to edit, and it doesn't filter its lists, so a pair that exists already can be
// chosen again.
class QXUIQResUsageDlg : public UsageDialog {
public:
    QXUIQResUsageDlg(IQXQuantityUsage& edited, IQXStruct* consumer, IQXQuantity* quantity, bool consumerIsFixed,
                     QXUISession& session, const IQXSolution* solution, bool readOnly)
        : UsageDialog("Resource Consumption"),
          edited_(edited),
          amount_(new AmountGroup(QStringLiteral("Amount"), edited.getConsumptionVariable(),
                                  edited.getType() == qutVariable, amountOf(edited, solution), session)) {
        IQXProject& project = *session.getProject();
        ObjectEntries quantities, consumers;
        addObjects(quantities, project.getQuantities(), ikQuantity);
        used_->setEntries(std::move(quantities), quantity);
        // Three kinds of consumers share one box. OnOK reads the choice as IQXStruct, through
        // which quantities are attached and detached alike for all of them.
        addObjects(consumers, project.getJobs(), ikJob);
        addObjects(consumers, project.getResources(), ikResource);
        addObjects(consumers, project.getDiscretes(), ikDiscrete);
        user_->setEntries(std::move(consumers), consumer);

        auto* times = new QGroupBox(QStringLiteral("Amount and Time Relation"));
        auto* timeRows = new QHBoxLayout(times);
        // The order has to follow TQXConsumptionType, because a button's position in times_ is
        // taken for its code.
        for (const char* text : {"Per &Time Unit", "At &Start", "At &Finish"}) {
            times_.push_back(new QRadioButton(QLatin1String(text)));
            // Inside the group box these buttons exclude only one another and don't interfere with
            // Variable and Constant in the amount group.
            timeRows->addWidget(times_.back());
        }
        times_[edited.getConsumptionType()]->setChecked(true);

        auto* form = new QFormLayout(content());
        form->addRow(QStringLiteral("Co&nsumer"), user_);
        form->addRow(QStringLiteral("&Resource"), used_);
        form->addRow(amount_);
        form->addRow(times);
        chooseOtherSide(consumerIsFixed, readOnly);
    }

protected:
    void OnOK() override {
        auto* quantity = used_->get<IQXQuantity>();
        auto* consumer = user_->get<IQXStruct>();
        if (!quantity) Refuse(used_, desktop::GetText(txResourceMissing));
        if (!consumer) Refuse(user_, desktop::GetText(txConsumerMissing));
        amount_->check();

        // Of the three buttons at most one is checked, so the type is set once at most, and not at
        // all if it stays the same.
        for (int type = ctPerTime; type <= ctAllAtFinish; ++type)
            if (times_[std::size_t(type)]->isChecked() && type != edited_.getConsumptionType())
                edited_.setConsumptionType(TQXConsumptionType(type));
        if (quantity != edited_.getQuantity()) edited_.setQuantity(quantity);
        // Detaching goes through the old consumer and attaching through the new one, which may be
        // of a different kind: a usage can move from a job to a resource.
        if (IQXStruct* before = edited_.getStruct(); before != consumer) {
            if (before) before->detachQuantity(edited_);
            consumer->attachQuantity(edited_);
        }
        amount_->store(edited_);
    }

private:
    IQXQuantityUsage& edited_;
    AmountGroup* amount_;
    std::vector<QRadioButton*> times_; // by TQXConsumptionType
};

} // namespace

// A solution makes the dialog read-only and has no other effect here, as there are no computed
// amounts to show. jobSide means that the job is fixed and the resource is chosen.
bool runResourceUsage(IQXResourceUsage& edited, IQXJob* job, IQXComponent* resource, bool jobSide, QXUISession& session,
                      const IQXSolution* solution, bool readOnly) {
    return QXUIResUsageDlg(edited, job, resource, jobSide, session, readOnly || solution).exec() == QDialog::Accepted;
}

// With a solution the dialog shows its amount and is read-only, whatever readOnly says.
bool runDiscreteUsage(IQXDiscreteUsage& edited, IQXJob* job, IQXDiscrete* discrete, bool jobSide, QXUISession& session,
                      const IQXSolution* solution, bool readOnly) {
    return QXUIDResUsageDlg(edited, job, discrete, jobSide, session, solution, readOnly || solution).exec() ==
           QDialog::Accepted;
}

// Works like runDiscreteUsage as far as the solution is concerned. consumerSide fixes the consumer
// and leaves the quantity to be chosen.
bool runQuantityUsage(IQXQuantityUsage& edited, IQXStruct* consumer, IQXQuantity* quantity, bool consumerSide,
                      QXUISession& session, const IQXSolution* solution, bool readOnly) {
    return QXUIQResUsageDlg(edited, consumer, quantity, consumerSide, session, solution, readOnly || solution).exec() ==
           QDialog::Accepted;
}
