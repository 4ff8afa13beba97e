/*
 * Sends every event of the program through notify, which lets Guard turn an exception into an undo
 * and a message; painting has a way of its own. Commands follow a route of targets built from the
 * focus: Query finds out whether one is possible, and Execute runs the first handler on the route.
 * RunAndWait puts work on a thread and goes on processing events, so guards and waits can nest.
 * depth_ and stops_ keep track of both, and a postponed close is carried out only when neither is
 * left.
 */
#include "desktop/Application.h"

#include "desktop/ChildFrame.h"
#include "desktop/Document.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/InputRules.h"
#include "desktop/MainFrame.h"
#include "desktop/View.h"
#include "desktop/fieldNames.h"

#include <QDialog>
#include <QDockWidget>
#include <QFileInfo>
#include <QMenuBar>
#include <QPageSetupDialog>
#include <QPrinter>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <exception>
#include <future>
#include <thread>
#include <typeinfo>
#include <utility>

namespace desktop {

// Tool bars follow a burst of events once, and a worker only when it takes its time: they don't flicker.
static constexpr int toolBarDelay = 30;
static constexpr int longWork = 250;

Application::Application(int& argc, char** argv, const QString& company, const QString& name, int recentFiles)
    : QApplication(argc, argv), profile_(company, name, recentFiles) {
    setApplicationName(name);
    setOrganizationName(company);
    std::signal(SIGXFSZ, SIG_IGN); // a file that may not grow any more fails to be saved, and nothing else
    WatchForEnding();
    KeepHintsReadable();
    updateTimer_.setSingleShot(true);
    updateTimer_.setInterval(toolBarDelay);
    connect(&updateTimer_, &QTimer::timeout, this, [this] {
        if (mainFrame_) mainFrame_->UpdateToolBars();
    });
    new InputRules(*this);
    connect(this, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
        // The bar takes the focus unannounced where the pointer glides from menu to menu.
        if (now && !qobject_cast<QMenuBar*>(now)) focusBeforeMenu_ = now;
        // Walking outwards, the first view met is the innermost one, and each child frame around
        // it learns that it is active. A frame reached before any view is left as it is.
        View* view = nullptr;
        for (QWidget* widget = now; widget; widget = widget->parentWidget()) {
            if (!view) view = dynamic_cast<View*>(widget);
            if (auto* frame = dynamic_cast<ChildFrame*>(widget); frame && view) frame->SetActiveView(view);
        }
    });
    OnCommand(FilePrintSetup, [this] { QPageSetupDialog(&GetPrinter(), mainFrame_.get()).exec(); });
    // The distance from the first command is the index into the list, so the third command needs
    // at least three files. Execute asks for the state before it runs anything, which keeps the
    // index in range.
    OnCommandRange(
        FileRecentFirst, FileRecentLast,
        [this](int command) { OpenDocumentFile(profile_.RecentFiles()[command - FileRecentFirst]); },
        [this](int command, CommandState& state) {
            state.Enable(command - FileRecentFirst < profile_.RecentFiles().size());
        });
}

// The windows go first, while all members still exist. Left to the order of the members, the timer
// that notify uses would be gone before them.
Application::~Application() {
    mainFrame_.reset();
    templates_.clear();
}

// Valid only while the one application object of the process is an Application.
Application& Application::Get() { return *static_cast<Application*>(qApp); }

QPrinter& Application::GetPrinter() {
    if (!printer_) printer_ = std::make_unique<QPrinter>(QPrinter::HighResolution);
    return *printer_;
}

// Some dark desktops have no colour for the hints in empty fields, which would stay black.
void Application::KeepHintsReadable() {
    QPalette colours = palette();
    QColor hint = colours.color(QPalette::Text);
    hint.setAlpha(128);
    // This also ends a circle: setPalette raises a palette change, event calls this method again,
    // and then the colours are equal.
    if (colours.color(QPalette::PlaceholderText) == hint) return;
    colours.setColor(QPalette::PlaceholderText, hint);
    setPalette(colours);
}

bool Application::event(QEvent* event) {
    if (event->type() == QEvent::ApplicationPaletteChange) KeepHintsReadable();
    return QApplication::event(event);
}

void Application::SetMainFrame(std::unique_ptr<MainFrame> frame) { mainFrame_ = std::move(frame); }

// Documents ----------------------------------------------------------------------------------------------------------

DocumentTemplate& Application::AddTemplate(std::unique_ptr<DocumentTemplate> added, bool offered) {
    // templates_ owns, offered_ only points into it. The order of adding counts: the first offered
    // template that matches a path opens it.
    templates_.push_back(std::move(added));
    if (offered) offered_.push_back(templates_.back().get());
    return *templates_.back();
}

Document* Application::OpenDocumentFile(const QString& path) {
    // A relative and an absolute name of the same file have to compare equal, both with open
    // documents and in the recent list.
    const QString full = QFileInfo(path).absoluteFilePath();
    // All templates are asked for an open document before one of them may load the file.
    for (const DocumentTemplate* candidate : offered_)
        if (Document* open = candidate->BringUp(full)) return open;
    for (DocumentTemplate* candidate : offered_) {
        if (!candidate->MatchesPath(full)) continue;
        Document* document = candidate->OpenDocumentFile(full);
        if (!document) profile_.RemoveRecentFile(full);
        return document;
    }
    profile_.RemoveRecentFile(full);
    ShowBox(QStringLiteral("%1 is no file of this program.").arg(path));
    return nullptr;
}

bool Application::SaveAllModified() {
    // Stops at the first template that answers false; the ones after it aren't asked.
    return std::all_of(templates_.begin(), templates_.end(), [](const auto& each) { return each->SaveAllModified(); });
}

void Application::CloseAllDocuments() {
    for (const auto& each : templates_) each->CloseAllDocuments();
}

// Commands -----------------------------------------------------------------------------------------------------------

std::vector<CommandTarget*> Application::Route() const {
    std::vector<CommandTarget*> route;
    const auto add = [&](CommandTarget* target) {
        // Chains that start at different widgets may meet in the same target. It keeps its first,
        // innermost place and isn't asked twice.
        for (; target; target = target->NextTarget())
            if (std::find(route.begin(), route.end(), target) == route.end()) route.push_back(target);
    };
    const auto addOutwards = [&](QWidget* widget) {
        for (; widget; widget = widget->parentWidget()) {
            // The focus may still be in a window that has no document any more.
            if (const auto* frame = dynamic_cast<ChildFrame*>(widget); frame && frame->IsClosed()) {
                // Targets inside the closed frame were collected before the frame was reached, so
                // they are dropped too. The empty route then makes the active frame step in below.
                route.clear();
                return false;
            }
            auto* target = dynamic_cast<CommandTarget*>(widget);
            // The main frame is left out here because it has its own place near the end of the
            // route.
            if (!target || widget == mainFrame_.get()) continue;
            add(target);
            // An outermost target keeps commands from the main frame, but the application is still
            // added.
            if (target->IsOutermost()) return true;
        }
        return false;
    };

    QWidget* const focused = focusWidget();
    const bool endsInside = addOutwards(qobject_cast<QMenuBar*>(focused) ? focusBeforeMenu_.data() : focused);
    if (route.empty() && mainFrame_)
        if (ChildFrame* frame = mainFrame_->GetActiveFrame()) {
            QWidget* view = frame->GetActiveView();
            addOutwards(view ? view : frame);
        }
    if (!endsInside && mainFrame_) add(mainFrame_.get());
    add(const_cast<Application*>(this));
    return route;
}

// A command without a runner on the route is disabled, and no updater is asked. Otherwise the
// first updater found has the only say; it may belong to another target than the runner.
CommandState Application::Query(int command) const {
    const std::vector<CommandTarget*> route = Route();
    CommandState state;
    state.enabled = std::any_of(route.begin(), route.end(),
                                [&](const CommandTarget* target) { return target->FindRunner(command) != nullptr; });
    if (!state.enabled) return state;
    for (const CommandTarget* target : route) {
        if (const CommandTarget::Handler* handler = target->FindUpdater(command)) {
            handler->update(command, state);
            break;
        }
    }
    return state;
}

bool Application::Execute(int command) {
    // Copy, cut and paste leave the editor open. Any other command first makes it hand over its
    // text, and a refusal stops the command.
    if (openEditor_ && command != EditCopy && command != EditCut && command != EditPaste && !openEditor_->EndEdit())
        return false;
    // Asked after the editor has closed, since the text it handed over may change what is
    // possible.
    if (!Query(command).enabled) return false;
    // A menu that was left and opened again would keep the focus in the bar.
    if (qobject_cast<QMenuBar*>(focusWidget()) && focusBeforeMenu_) focusBeforeMenu_->setFocus(Qt::MenuBarFocusReason);
    // The route is built anew, as the focus may just have moved out of the menu bar.
    for (const CommandTarget* target : Route()) {
        const CommandTarget::Handler* handler = target->FindRunner(command);
        if (!handler) continue;
        // The command may close its own target.
        const std::function<void(int)> run = handler->run;
        Guard([&] { run(command); });
        // Tells that a handler was run, even if it failed and Guard has reported that.
        return true;
    }
    return false;
}

// Failures -----------------------------------------------------------------------------------------------------------

QString Application::DescribeException() const {
    // Works only inside a catch block: the bare throw below raises the current exception again to
    // learn its type, and with none it would end the program.
    if (hooks_.describe)
        if (const QString text = hooks_.describe(); !text.isEmpty()) return text;
    try {
        throw;
    } catch (const std::exception& error) {
        return QString::fromUtf8(error.what());
    } catch (...) {
        return QStringLiteral("unknown error");
    }
}

bool Application::Guard(const std::function<void()>& action) {
    const quint64 mark = hooks_.mark ? hooks_.mark() : 0;
    ++depth_;
    QString failure;
    try {
        action();
    } catch (...) {
        failure = DescribeException();
        // An empty text means success further down, so an exception without words needs some.
        if (failure.isEmpty()) failure = QStringLiteral("unknown error");
    }
    --depth_;
    if (!failure.isEmpty()) {
        // Taken back before the box opens, because windows may be repainted while it waits for an
        // answer.
        if (hooks_.undoSinceMark) hooks_.undoSinceMark(mark);
        ShowBox(QStringLiteral("This could not be finished and was taken back: %1").arg(failure), BoxIcon::Error);
    }
    // Does nothing in a nested guard; the outermost one finds depth_ at 0.
    CarryOutCloses();
    return failure.isEmpty();
}

bool Application::notify(QObject* receiver, QEvent* event) {
    const QEvent::Type type = event->type();
    // A new key, click or drop makes an earlier decision about unsaved changes out of date.
    if (type == QEvent::KeyPress || type == QEvent::MouseButtonPress || type == QEvent::Drop) hasSettled_ = false;
    // A running timer isn't started again, so the tool bars follow a fixed time after the first
    // event of a burst, even if events keep coming. The timer's own event doesn't count as
    // activity.
    if (receiver != &updateTimer_ && !updateTimer_.isActive()) {
        switch (type) {
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::FocusIn:
        case QEvent::WindowActivate:
        case QEvent::MetaCall:
        case QEvent::Timer:
        case QEvent::Drop:
            updateTimer_.start();
            break;
        default:
            break;
        }
    }
    if (type == QEvent::Show && (qobject_cast<QDialog*>(receiver) || qobject_cast<QDockWidget*>(receiver)))
        NameFields(*static_cast<QWidget*>(receiver));
    // Painting goes without mark, undo and box. True counts the event as handled.
    if (type == QEvent::Paint) {
        try {
            return QApplication::notify(receiver, event);
        } catch (...) {
            ReportPaintFailure(receiver);
            return true;
        }
    }
    bool answer = true;
    // If an exception cuts the delivery short, the answer stays true.
    Guard([&] { answer = QApplication::notify(receiver, event); });
    return answer;
}

// A window that can't be drawn would ask again at every repaint; and no box may open while something is painted.
void Application::ReportPaintFailure(const QObject* receiver) {
    // The text has to be taken now, while the exception is still being handled; the delayed call
    // gets a copy.
    const QString text = DescribeException();
    // Each pair of class and text is reported once while the program runs.
    if (!reportedPaintFailures_.insert(QString::fromLatin1(typeid(*receiver).name()) + text).second) return;
    QTimer::singleShot(0, this, [text] {
        ShowBox(QStringLiteral("A window can't be drawn completely: %1").arg(text), BoxIcon::Error);
    });
}

// Workers ------------------------------------------------------------------------------------------------------------

void Application::RunAndWait(const std::function<void()>& work, const std::function<void()>& stop,
                             std::chrono::milliseconds unnoticed) {
    // An entry marks a running wait even when stop is empty; PostponeClose and CarryOutCloses go
    // by the size of this list.
    stops_.push_back(stop);
    // Also changes the timer's interval, so starts from notify during the work wait 250 ms too,
    // until it is set back below.
    updateTimer_.start(longWork);
    // Keeps an exception of the work for the future; one that left the thread's function would end
    // the program.
    std::packaged_task<void()> task(work);
    std::future<void> end = task.get_future();
    std::thread worker([&] {
        // The result is ready before the wake-up is posted. The other way round, the loop could
        // wake, find nothing and go to sleep again.
        task();
        QMetaObject::invokeMethod(
            this, [] {}, Qt::QueuedConnection); // wakes the loop below
    });
    // A time of zero only looks. The loop looks before every sleep, because a nested wait may have
    // used up this worker's wake-up.
    const auto hasEndedWithin = [&](std::chrono::milliseconds time) {
        return end.wait_for(time) == std::future_status::ready;
    };
    // Most work ends at once. What waits to be painted is painted once then, with its results.
    if (!hasEndedWithin(unnoticed))
        while (!hasEndedWithin({})) processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents);
    worker.join();
    stops_.pop_back();
    updateTimer_.start(toolBarDelay); // for what is possible again once the waiting command has ended
    // Within a guarded handler depth_ isn't 0 and nothing happens yet; Guard does it later. This
    // call serves waits begun outside any guard.
    CarryOutCloses();
    // Comes last, so that thread, list and timer are in order when it throws.
    end.get(); // throws what the work threw
}

bool Application::PostponeClose(QWidget* window) {
    if (stops_.empty()) return false;
    // Every nested wait is asked to stop, and again at each further attempt to close; the window
    // itself is noted once.
    for (const auto& stop : stops_)
        if (stop) stop();
    if (std::find(postponedCloses_.begin(), postponedCloses_.end(), window) == postponedCloses_.end())
        postponedCloses_.emplace_back(window);
    return true;
}

void Application::CarryOutCloses() {
    if (depth_ > 0 || !stops_.empty() || postponedCloses_.empty()) return;
    // The list is emptied before the loop, so closes postponed later go into a new one. Windows
    // destroyed meanwhile have become null and are passed over.
    for (const QPointer<QWidget>& window : std::exchange(postponedCloses_, {}))
        if (window)
            QMetaObject::invokeMethod(
                window, [window] { window->close(); }, Qt::QueuedConnection);
}

} // namespace desktop
