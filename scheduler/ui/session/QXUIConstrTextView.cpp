/*
 * Lets the user edit the text of a constraint and hands it to the model to be compiled. The text
 * comes from the session's current subject and goes back through compile(), which the command,
 * commit() and canCloseFrame() share. The modified flag of the editor's document tells compile()
 * whether there is anything new, and OnUpdate() whether the model's text may replace it. A refusal
 * waits as the last error until showMistake() or canCloseFrame() takes it.
 */
#include "scheduler/ui/session/QXUIConstrTextView.h"

#include "desktop/Application.h"
#include "desktop/ChildFrame.h"
#include "desktop/MainFrame.h"
#include "scheduler/base/TError.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/objectImages.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/DateForm.h"
#include "scheduler/ui/session/editing.h"

#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QTextBlock>

#include <algorithm>

QXUIConstrTextView::QXUIConstrTextView() {
    edit().setFont(constraintTextFont());
    edit().setLineWrapMode(QPlainTextEdit::NoWrap);
    QObject::connect(&edit(), &QPlainTextEdit::cursorPositionChanged, this, [this] { showCaret(); });
    OnCommand(
        cmdCompile,
        [this] {
            if (!compile()) showMistake();
        },
        [this](desktop::CommandState& state) {
            // A statement that is not parsed keeps the command on even after compile() has cleared
            // the modified flag.
            const bool isOpen = statement() && !getSession()->isSearching() && !edit().document()->isEmpty();
            state.Enable(isOpen && (!statement()->isParsed() || edit().document()->isModified()));
        });
}

// Shown in an empty window, with names of the project. Other kinds of texts have other names for them.
static QString exampleFor(const IQXStatement& statement, const IQXProject& project) {
    const auto& jobs = project.getJobs();
    // Jobs A and B, in this order, give B_Start >= A_Finish + 2.
    if (statement.getBaseClass().getID() != idFreeHandCC || jobs.getCount() < 2) return {};
    return QStringLiteral("Write what has to hold, for example:\n%1_Start >= %2_Finish + 2;")
        .arg(nameOf(jobs.getAt(1)), nameOf(jobs.getAt(0)));
}

void QXUIConstrTextView::OnInitialUpdate() {
    const WindowSubject& subject = getSession()->getSubject();
    auto* shown = dynamic_cast<IQXStatement*>(subject.object);
    if (!shown) return;
    edit().setPlaceholderText(exampleFor(*shown, *getSession()->getProject()));
    dstring text;
    // A read-only wish is not passed on while a search runs; compile() refuses by itself until the
    // search has ended.
    show(*subject.object, toQString(shown->getModel(text, true)), subject.readOnly && !getSession()->isSearching());
}

void QXUIConstrTextView::updateTitle() {
    const QString owner = statement() ? nameOf(statement()->getCompound()) : QString();
    setTitle(desktop::GetText(txConstraintText) + (owner.isEmpty() ? owner : QStringLiteral(" - ") + owner));
}

// Texts count time. What looks like a date in them is refused, or divides 15 by 2 by 2027.
static QString explainDate(QString text, const ProjectTime& time) {
    static const QRegularExpression comment(QStringLiteral("//[^\\n]*|/\\*.*?\\*/"),
                                            QRegularExpression::DotMatchesEverythingOption);
    // The second separator must equal the first: 15/2/2027 and 2027-02-15 match, 15/2-2027 does
    // not.
    static const QRegularExpression form(QStringLiteral("\\b\\d{1,4}([./-])\\d{1,2}\\1\\d{2,4}\\b"));
    const QString written = form.match(text.remove(comment)).captured();
    if (written.isEmpty() || !time.usesCalendar()) return {};
    const QDateTime& origin = time.getUsage().origin;
    const auto date = DateForm(ProjectTime::getDatePattern()).read(written, origin.date());
    if (!date || date->date() < origin.date()) return {};
    const int begin = time.dateToWorkingTime(plainDate(date->date()), true);
    const int end = time.dateToWorkingTime(plainDate(date->date().addDays(1)), false);
    if (time.isPlusInf(end)) return {};
    return QStringLiteral("Times are numbers here, in working %1 since the project's start. "
                          "%2 begins at %3 and ends at %4.")
        .arg(time.getTimeUnitName(), written)
        .arg(begin)
        .arg(end);
}

bool QXUIConstrTextView::compile() {
    IQXStatement* edited = statement();
    if (!edited || isReadOnly() || (edited->isParsed() && !edit().document()->isModified())) return true;
    // No error is set here, so canCloseFrame() asks isSearching() before it looks for a reason.
    if (getSession()->isSearching()) return false;
    const QString text = edit().toPlainText();
    const bool accepted = edited->setModel(toDstring(text), true);
    // Cleared only after setModel(), so that a Changed hint arriving meanwhile finds an edited
    // text still marked and OnUpdate() leaves it alone.
    edit().document()->setModified(false);
    getSession()->SetModified();
    const QString hint = explainDate(text, getSession()->getTime());
    if (hint.isEmpty()) return accepted;
    // An accepted text gets its hint in a box. For a refused one takeRefusal() has taken the
    // error, so it is set again, with the hint, for the caller to show.
    if (accepted)
        desktop::ShowBox(hint, desktop::BoxIcon::Warning);
    else
        setLastError(toDstring(takeRefusal() + QLatin1Char('\n') + hint), errWarning);
    return accepted;
}

// And goes to its place: "line 3, column 7: ..." or "Line 3: ..."
void QXUIConstrTextView::showMistake() {
    static const QRegularExpression place(QStringLiteral("^line (\\d+)(?:, column (\\d+))?"),
                                          QRegularExpression::CaseInsensitiveOption);
    TErrorPtr mistake = getLastError();
    if (!mistake) return;
    const auto found = place.match(toQString(parseLastError(std::make_unique<TError>(*mistake))));
    showLastError(std::move(mistake));
    // Without a match the number is 0 - 1, for which there is no block, and the caret stays.
    const QTextBlock line = edit().document()->findBlockByNumber(found.captured(1).toInt() - 1);
    if (!line.isValid()) return;
    QTextCursor caret(line);
    caret.setPosition(line.position() + std::clamp(found.captured(2).toInt() - 1, 0, line.length() - 1));
    edit().setTextCursor(caret);
}

bool QXUIConstrTextView::canCloseFrame() {
    if (!statement()) return true;
    if (!edit().document()->isEmpty() && !compile()) {
        if (getSession()->isSearching()) {
            showText(txStillSearching);
            return false;
        }
        QString reason = takeRefusal();
        if (!reason.endsWith(QLatin1Char('.'))) reason += QLatin1Char('.');
        const QString question = reason + QLatin1Char('\n') + desktop::GetText(txCloseAnyway);
        if (desktop::ShowBox(question, desktop::BoxIcon::Question, desktop::BoxButtons::YesNo) !=
            desktop::BoxAnswer::Yes)
            return false;
    }
    // Fetched before forgetObject(), since destroyObject() still needs it afterwards. An empty
    // text that is read-only, or closed during a search, leaves its constraint in place.
    IQXStatement* shown = statement();
    const bool isDeserted = edit().document()->isEmpty() && !isReadOnly() && !getSession()->isSearching();
    forgetObject();
    if (isDeserted) editing::destroyObject(*getSession(), *shown);
    return true;
}

void QXUIConstrTextView::OnUpdate(desktop::View* sender, const desktop::Hint& about) {
    TextView::OnUpdate(sender, about);
    const ModelHint hint = ModelHint::of(about);
    // Any rename may touch a name in this text, but a change matters only when it is that of the
    // object shown.
    const bool isAffected = hint.news == News::Renamed || (hint.news == News::Changed && hint.object == object());
    if (!isAffected || !statement() || edit().document()->isModified()) return;
    dstring buffer;
    const QString text = toQString(statement()->getModel(buffer, true));
    if (text == edit().toPlainText()) return;
    QTextCursor caret = edit().textCursor();
    const int position = caret.position();
    edit().setPlainText(text);
    // characterCount() includes the final separator, so the last position is one less: with 25
    // characters left, a caret at 38 goes to 25.
    caret.setPosition(std::min(position, edit().document()->characterCount() - 1));
    edit().setTextCursor(caret);
}

// "Ln 3, Col 7" in the status bar; empty clears.
static void setCaretText(const QString& text) {
    if (desktop::MainFrame* frame = desktop::Application::Get().GetMainFrame()) frame->SetPaneText(CaretPane, text);
}

void QXUIConstrTextView::OnActivateView(bool active) {
    if (active)
        showCaret();
    else
        setCaretText({});
}

void QXUIConstrTextView::showCaret() {
    const QTextCursor caret = edit().textCursor();
    // Qt counts both from 0; block 2, position 6 is shown as 3 and 7.
    setCaretText(desktop::GetText(txCaretPlace).arg(caret.blockNumber() + 1).arg(caret.positionInBlock() + 1));
}
