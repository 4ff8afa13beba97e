// How the program is asked to go: by the session manager when the user logs off, or by a signal. Both ask about unsaved
// work as the cross of the window does.

#include "desktop/Application.h"
#include "desktop/MainFrame.h"

#include <QSessionManager>
#include <QSocketNotifier>

#include <cerrno>
#include <csignal>

#include <fcntl.h>
#include <unistd.h>

namespace desktop {

static int pipeEnds[2]; // a handler may do no more than write

// Each is good for one signal: a second one that comes before the program has answered the first ends it at once.
static void SetSignalHandlers() {
    struct sigaction once {};
    once.sa_flags = SA_RESETHAND | SA_RESTART;
    once.sa_handler = [](int) {
        const int before = errno;
        [[maybe_unused]] const ssize_t written = write(pipeEnds[1], "", 1);
        errno = before;
    };
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) {
        struct sigaction before {};
        sigaction(signal, nullptr, &before);
        if (before.sa_handler != SIG_IGN) sigaction(signal, &once, nullptr);
    }
}

void Application::WatchForEnding() {
    connect(this, &QGuiApplication::commitDataRequest, this, [this](QSessionManager& manager) { SettleWith(manager); });

    if (pipe2(pipeEnds, O_CLOEXEC | O_NONBLOCK) != 0) return;
    auto* notifier = new QSocketNotifier(pipeEnds[0], QSocketNotifier::Read, this);
    connect(notifier, &QSocketNotifier::activated, this, [this] {
        char signal;
        while (read(pipeEnds[0], &signal, 1) > 0) {
        }
        SetSignalHandlers();
        CloseSoon();
    });
    SetSignalHandlers();
}

// The session may go on after all, as another program can refuse to end, so nothing closes yet. When it does end, the
// windows close without a second question.
void Application::SettleWith(QSessionManager& manager) {
    if (!mainFrame_ || hasSettled_ || !manager.allowsInteraction()) return;
    for (const auto& stop : stops_)
        if (stop) stop();
    hasSettled_ = stops_.empty() && SaveAllModified();
    if (!hasSettled_) manager.cancel();
    manager.release();
}

bool Application::MayLeave() { return hasSettled_ || SaveAllModified(); }

// What waits for an answer is cancelled first.
void Application::CloseSoon() {
    for (const auto& current : {&QApplication::activePopupWidget, &QApplication::activeModalWidget})
        while (QWidget* open = current())
            if (!open->close() || current() == open) break;
    if (!mainFrame_)
        quit();
    else if (!PostponeClose(mainFrame_.get()))
        postponedCloses_.emplace_back(mainFrame_.get());
}

} // namespace desktop
