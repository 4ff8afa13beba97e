/*
 * Follows the selection of the attached sketch in objects_, and enables the kinds of constraint
 * that these objects suit. The listener's calls only change objects_ and start a timer; Refresh
 * then drops what has no shape, fills the list again and sets the buttons. CreateConstraint
 * refreshes first, splits the objects into groups, leaves out those already tied and adds the rest
 * to the sketch. While sketch_ is null, all that depends on it is disabled, and the code that uses
 * it relies on that.
 */
#include "sketch/program/CDPKTestConstrDlgBar.h"

#include "desktop/Application.h"
#include "desktop/ChildFrame.h"
#include "desktop/MainFrame.h"
#include "desktop/Texts.h"
#include "desktop/View.h"
#include "sketch/app/texts.h"
#include "sketch/program/ExistingConstraints.h"
#include "sketch/program/accepted_objects.h"
#include "sketch/program/measured_values.h"

#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QStatusBar>
#include <QToolButton>
#include <QVBoxLayout>

#include <algorithm>

namespace {

std::vector<TopoDS_Shape> ShapesOf(const std::vector<TDF_Label>& objects) {
    std::vector<TopoDS_Shape> shapes;
    for (const TDF_Label& label : objects) shapes.push_back(GetLabelShape(label));
    return shapes;
}

// A kind with one argument suits any number of objects if it accepts each of them alone: five
// segments give five constraints. Other kinds need exactly their count, in an order they accept,
// so three points don't suit a kind for two.
bool IsEnabled(const CDPKTestConstrProp& type, const std::vector<TopoDS_Shape>& shapes, const TopoDS_Face& face) {
    if (shapes.empty()) return false;
    if (type.argumentCount == 1)
        return std::all_of(shapes.begin(), shapes.end(), [&](const TopoDS_Shape& shape) {
            return type.Accepts(face, {&shape, 1});
        });
    return static_cast<int>(shapes.size()) == type.argumentCount && type.Accepts(face, shapes);
}

// What to select, and what it means where the names of the objects don't say it.
QString HintFor(const CDPKTestConstrProp& type) {
    using Kind = DPKTestConstraintKind;
    const auto with = [&](const char* meaning) {
        return TellAcceptedObjects(type) + QLatin1Char('\n') + QLatin1String(meaning);
    };
    switch (type.kind) {
    case Kind::Fix:
        return QStringLiteral("Any object stays where it is; the ends of a segment or arc may slide along it");
    case Kind::Distance:
        return with("For the length of a segment, select it alone");
    case Kind::MidPoint:
        return with("The last point gets as far from one as from the other");
    case Kind::Symmetry:
        return with("The last line is the axis");
    case Kind::EqualDistance:
        return with("The first two objects get as far apart as the last two");
    case Kind::AngleOX:
        return with("Its direction, from that of the x axis");
    default:
        return TellAcceptedObjects(type);
    }
}

// Low windows scroll the kinds, and the button below them stays in sight.
class KindArea : public QScrollArea {
public:
    explicit KindArea(QWidget* kinds) {
        setFrameShape(QFrame::NoFrame);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setWidgetResizable(true);
        setWidget(kinds);
    }
    QSize sizeHint() const override { return widget()->sizeHint(); }
    QSize minimumSizeHint() const override {
        // As there is no horizontal bar, the width leaves room for the vertical one; otherwise it
        // would cover the ends of the names. Six lines of text are the least height.
        return {widget()->minimumSizeHint().width() + verticalScrollBar()->sizeHint().width(),
                6 * fontMetrics().height()};
    }
};

// Two fast clicks are one: the second would only tell that the constraint exists.
class CreateButton : public QPushButton {
public:
    using QPushButton::QPushButton;

protected:
    void mouseDoubleClickEvent(QMouseEvent*) override {}
};

} // namespace

CDPKTestConstrDlgBar::CDPKTestConstrDlgBar()
    : listLabel_(new QLabel(QStringLiteral("Selected &Objects:"))),
      list_(new QListWidget),
      sortLabel_(new QLabel(QStringLiteral("Selec&tion sort"))),
      up_(new QToolButton),
      down_(new QToolButton),
      create_(new CreateButton(QStringLiteral("Create constraint"))) {
    listLabel_->setBuddy(list_);
    sortLabel_->setBuddy(up_);
    up_->setArrowType(Qt::UpArrow);
    up_->setObjectName(QStringLiteral("Up"));
    down_->setArrowType(Qt::DownArrow);
    down_->setObjectName(QStringLiteral("Down"));
    for (QToolButton* button : {up_, down_}) {
        button->setAccessibleName(button->objectName());
        button->setToolTip(QStringLiteral("Move the object in the list: for some constraints, the order counts"));
    }
    LayOut(MakeKinds());
    // Keeps the texts with their ampersands before the first ShowKeys takes them out of the
    // controls; they couldn't be found again from what is shown.
    for (const Button& button : buttons_) texts_.emplace_back(button.radio, button.radio->text());
    for (QLabel* label : {listLabel_, sortLabel_}) texts_.emplace_back(label, label->text());
    ShowKeys(false);

    list_->installEventFilter(this);
    connect(list_, &QListWidget::currentRowChanged, this, [this] { RefreshButtons(); });
    connect(up_, &QToolButton::clicked, this, [this] { MoveObject(-1); });
    connect(down_, &QToolButton::clicked, this, [this] { MoveObject(1); });
    connect(create_, &QPushButton::clicked, this, [this] { CreateConstraint(); });
    // Also comes when the focus leaves the program: now is null then, and the keys go.
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { ShowKeys(isAncestorOf(now)); });
    refresh_.setSingleShot(true);
    connect(&refresh_, &QTimer::timeout, this, [this] { Refresh(); });
    // Nothing is attached yet, so this disables the controls.
    RefreshButtons();
}

QWidget* CDPKTestConstrDlgBar::MakeKinds() {
    auto* kinds = new QWidget;
    auto* rows = new QVBoxLayout(kinds);
    rows->setContentsMargins({});
    rows->setSpacing(2);
    for (const CDPKTestConstrProp& type : GetConstraintTypes()) {
        auto* radio = new QRadioButton(QString::fromLatin1(type.shortName));
        radio->setToolTip(HintFor(type));
        // Pointers into the table of kinds are kept here and in wanted_, and are compared by
        // address. The table must stay in place as long as the bar lives.
        buttons_.push_back({&type, radio});
        rows->addWidget(radio);
        // The signal clicked comes from the user and not from setChecked, so RefreshButtons can
        // check and uncheck without changing what is wanted.
        connect(radio, &QRadioButton::clicked, this, [this, &type] {
            wanted_ = &type;
            RefreshButtons();
        });
    }
    return new KindArea(kinds);
}

void CDPKTestConstrDlgBar::LayOut(QWidget* kinds) {
    list_->setUniformItemSizes(true);
    // High windows don't take the button away from the kinds.
    list_->setMinimumHeight(4 * fontMetrics().height());
    list_->setMaximumHeight(10 * fontMetrics().height());
    // The height hint of the list is ignored: it gets what is left, between the limits of 4 and 10
    // lines.
    list_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);

    enum Row { Kinds, ListLabel, List, Sort, Create, Rest };
    auto* layout = new QGridLayout(this);
    layout->setVerticalSpacing(2);
    layout->setColumnStretch(0, 1);
    layout->setRowStretch(List, 100);
    // The last row holds no control. It takes the height that the list can't use once it has
    // reached its maximum.
    layout->setRowStretch(Rest, 1);
    layout->addWidget(kinds, Kinds, 0, 1, 3);
    layout->addWidget(listLabel_, ListLabel, 0, 1, 3);
    layout->addWidget(list_, List, 0, 1, 3);
    layout->addWidget(sortLabel_, Sort, 0);
    layout->addWidget(up_, Sort, 1);
    layout->addWidget(down_, Sort, 2);
    layout->addWidget(create_, Create, 0, 1, 3);
}

CDPKTestConstrDlgBar::~CDPKTestConstrDlgBar() {
    // The focus and the list's line still change while the controls go.
    qApp->disconnect(this);
    list_->disconnect(this);
    // The sketch can outlive the bar and would go on calling a listener that is gone.
    if (sketch_) sketch_->SetSelectionListener(nullptr);
}

// Lets go of the former sketch first, or two sketches would report to the same list. The listener
// hears only of later changes, so what is selected already is passed through LabelSelected by
// hand. Refresh then does at once what the timer was started for.
void CDPKTestConstrDlgBar::AttachDocument(CDPKTestDoc& sketch) {
    ClearDocument();
    sketch_ = &sketch;
    sketch.SetSelectionListener(this);
    for (const TDF_Label& label : sketch.GetSelection()) LabelSelected(label);
    Refresh();
}

void CDPKTestConstrDlgBar::ClearDocument() {
    if (sketch_) sketch_->SetSelectionListener(nullptr);
    sketch_ = nullptr;
    objects_.clear();
    // Makes Refresh empty the list. RefreshList uses sketch_ only for objects, and there are none
    // now.
    listIsValid_ = false;
    Refresh();
}

void CDPKTestConstrDlgBar::keyPressEvent(QKeyEvent* event) {
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // Enter creates the constraint if the button allows it. Otherwise it does the same as Escape
    // and goes back to the sketch; other keys are left to the base class.
    if (isEnter && create_->isEnabled()) return create_->click();
    if (!isEnter && event->key() != Qt::Key_Escape) return QWidget::keyPressEvent(event);
    ReturnToSketch();
}

// The list would look for a line that begins with Escape.
bool CDPKTestConstrDlgBar::eventFilter(QObject* watched, QEvent* event) {
    const bool isEscape = event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape;
    if (isEscape) ReturnToSketch();
    // True keeps Escape from the list; all other events go on to it.
    return isEscape || QWidget::eventFilter(watched, event);
}

// Menu keys and Delete mean the sketch again.
void CDPKTestConstrDlgBar::ReturnToSketch() {
    // Without an active frame or view, the focus stays where it is.
    if (desktop::ChildFrame* frame = desktop::Application::Get().GetMainFrame()->GetActiveFrame())
        if (desktop::View* view = frame->GetActiveView()) view->setFocus();
}

void CDPKTestConstrDlgBar::ShowKeys(bool on) {
    // Labels and radio buttons have no common class with a text, but both have the property. With
    // the keys off, "Selected &Objects:" is shown as "Selected Objects:".
    for (const auto& [widget, text] : texts_) widget->setProperty("text", on ? text : QString(text).remove('&'));
}

// Objects ------------------------------------------------------------------------------------------------------------

void CDPKTestConstrDlgBar::NoteChange() {
    listIsValid_ = false;
    // Each change starts the timer anew, and it fires once when the event loop is reached: a
    // hundred objects selected in one go fill the list a single time.
    refresh_.start(0);
}

void CDPKTestConstrDlgBar::LabelSelected(const TDF_Label& label) {
    if (GetLabelShape(label).IsNull()) return;
    // New objects go to the end, so the order of selecting is the order of the arguments until
    // MoveObject changes it.
    objects_.push_back(label);
    NoteChange();
}

void CDPKTestConstrDlgBar::LabelDeselected(const TDF_Label& label) {
    // Labels that LabelSelected passed over for want of a shape aren't found here, which does no
    // harm.
    std::erase(objects_, label);
    NoteChange();
}

void CDPKTestConstrDlgBar::SelectionCleared() {
    objects_.clear();
    NoteChange();
}

// The objects stay the same, but the list shows texts made from their names.
void CDPKTestConstrDlgBar::NameChanged() { NoteChange(); }

void CDPKTestConstrDlgBar::Refresh() {
    // A change noted earlier is dealt with here, so its timer needn't fire any more.
    refresh_.stop();
    // What was deleted or undone has lost its shape.
    if (std::erase_if(objects_, [](const TDF_Label& label) { return GetLabelShape(label).IsNull(); }))
        listIsValid_ = false;
    if (!listIsValid_) RefreshList();
    // Comes last and in any case: filling the list loses its current line without a signal, and
    // the arrows depend on that line. An object can also have got another shape, which other kinds
    // suit.
    RefreshButtons();
}

void CDPKTestConstrDlgBar::RefreshList() {
    listIsValid_ = true;
    // Clearing the list changes its current row, which would call RefreshButtons halfway through.
    // Whoever calls this has to call RefreshButtons afterwards.
    const QSignalBlocker blocker(list_);
    list_->clear();
    QStringList texts;
    for (const TDF_Label& label : objects_) texts << sketch_->LabelPathText(label);
    list_->addItems(texts);
}

void CDPKTestConstrDlgBar::RefreshButtons() {
    const std::vector<TopoDS_Shape> shapes = ShapesOf(objects_);
    const auto suits = [&](const CDPKTestConstrProp& type) {
        const TopoDS_Face& face = sketch_->GetSketchFace();
        // A single object can stand for others: the length of a segment is a distance, which takes
        // two arguments. So GetMeasuredObjects first tells what would be measured, and the kind is
        // tried with that.
        if (shapes.size() != 1) return IsEnabled(type, shapes, face);
        return IsEnabled(type, ShapesOf(GetMeasuredObjects(type, objects_, *sketch_)), face);
    };
    for (const Button& button : buttons_) {
        // The order matters: suits uses the sketch without asking whether there is one.
        const bool isEnabled = sketch_ && suits(*button.type);
        button.radio->setEnabled(isEnabled);
        // At most one button can be checked, the wanted one. If the selection doesn't suit it, it
        // is unchecked, but wanted_ stays for the next selection.
        const bool isChecked = isEnabled && button.type == wanted_;
        if (button.radio->isChecked() == isChecked) continue;
        button.radio->setAutoExclusive(isChecked); // or one of them would have to stay checked
        button.radio->setChecked(isChecked);
        button.radio->setAutoExclusive(true);
    }
    const bool canSort = sketch_ && objects_.size() > 1 && list_->currentRow() >= 0;
    for (QWidget* widget :
         {static_cast<QWidget*>(sortLabel_), static_cast<QWidget*>(up_), static_cast<QWidget*>(down_)})
        widget->setEnabled(canSort);
    list_->setEnabled(sketch_);
    listLabel_->setEnabled(sketch_);
    create_->setEnabled(sketch_ && GetChecked());
}

void CDPKTestConstrDlgBar::MoveObject(int by) {
    const int from = list_->currentRow();
    // At the ends of the list the place stays the same and nothing moves: with three objects, row
    // 2 moved by 1 gives 3, which is cut to 2.
    const int to = std::clamp(from + by, 0, static_cast<int>(objects_.size()) - 1);
    if (from < 0 || to == from) return;
    std::swap(objects_[from], objects_[to]);
    RefreshList();
    // Filling the list has dropped the current line. Setting it to the new place lets further
    // clicks move the same object on.
    list_->setCurrentRow(to);
    // Another order can suit other kinds.
    RefreshButtons();
}

// Constraints --------------------------------------------------------------------------------------------------------

const CDPKTestConstrProp* CDPKTestConstrDlgBar::GetChecked() const {
    for (const Button& button : buttons_)
        if (button.radio->isChecked()) return button.type;
    return nullptr;
}

// Kinds that take one object are created for each of them. What is tied so already is passed over.
std::vector<std::vector<TDF_Label>> CDPKTestConstrDlgBar::CollectUntied(const CDPKTestConstrProp& type) const {
    const ExistingConstraints existing(*sketch_, type);
    const std::vector<TDF_Label> objects = GetMeasuredObjects(type, objects_, *sketch_);
    // The step from one group to the next. Three circles and a kind with one argument give three
    // groups of one; two lines and a kind for two give one group of both. Without objects the loop
    // ends before the step of 0 could matter.
    const std::size_t count = type.argumentCount == 1 ? 1 : objects.size();
    std::vector<std::vector<TDF_Label>> untied;
    for (auto first = objects.begin(); first != objects.end(); first += count)
        if (std::vector<TDF_Label> together(first, first + count); !existing.Tie(ShapesOf(together)))
            untied.push_back(std::move(together));
    return untied;
}

// One command after the other. Undo couldn't take all of very many back: these are one command.
void CDPKTestConstrDlgBar::CreateConstraint() {
    // The timer may still be waiting, and the checked kind must fit the objects as they are now.
    Refresh();
    const CDPKTestConstrProp* type = GetChecked();
    // A checked kind also means that a sketch is attached, since RefreshButtons unchecks all of
    // them without one.
    if (!type || sketch_->IsBusy()) return;
    sketch_->LetGo();
    // Collected before anything is created, so the groups are compared with the constraints that
    // were there before this click.
    const std::vector<std::vector<TDF_Label>> untied = CollectUntied(*type);
    const auto create = [&](bool ownCommands) {
        for (const std::vector<TDF_Label>& objects : untied) {
            const std::vector<TopoDS_Shape> shapes = ShapesOf(objects);
            std::vector<ConstraintArgument> arguments;
            for (std::size_t i = 0; i < objects.size(); ++i)
                arguments.push_back({shapes[i], sketch_->LabelPathText(objects[i])});
            // Measured for each group just before its constraint is added, not for all of them
            // beforehand.
            sketch_->AddConstraint(*type, MeasureValue(*type, shapes, *sketch_), arguments, ownCommands);
        }
    };
    // Exactly undoLimit constraints still get a command each; one more, and they share a single
    // one.
    if (untied.size() > CDPKTestDoc::undoLimit)
        sketch_->EditTogether([&] { create(false); });
    else
        create(true);
    ReturnToSketch();
    // The message is for the case that nothing was left to create. If only some groups were tied
    // already, the others are created and nothing is said.
    if (!untied.empty()) return;
    constexpr int readingTime = 5000; // milliseconds
    QStatusBar* bar = desktop::Application::Get().GetMainFrame()->statusBar();
    bar->showMessage(desktop::GetText(ConstraintExists), readingTime);
}
