#include "scheduler/ui/session/stores.h"

#include "desktop/Application.h"
#include "desktop/Boxes.h"
#include "desktop/Dialog.h"
#include "desktop/MainFrame.h"
#include "scheduler/base/TError.h"
#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/model/IQXSession.h"
#include "scheduler/model/IQXVM.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include <atomic>
#include <chrono>

namespace {

constexpr std::chrono::milliseconds blink{200}; // what takes no longer needs no dialog
constexpr int widthOfTitle = 50;                // characters, with the buttons beside it

// Keeps the user from changing what is on its way, and closes with the work, not before.
class WaitingDialog : public desktop::Dialog, public TQXAbortProc {
public:
    explicit WaitingDialog(const QString& doing)
        : Dialog(doing, desktop::Application::Get().GetMainFrame()),
          label_(new QLabel(QStringLiteral("The database takes its time."))),
          buttons_(new QDialogButtonBox) {
        setModal(true);
        auto* bar = new QProgressBar;
        bar->setRange(0, 0); // nobody knows how long
        bar->setMinimumWidth(widthOfTitle * fontMetrics().averageCharWidth());
        connect(buttons_->addButton(QStringLiteral("&Stop"), QDialogButtonBox::RejectRole), &QPushButton::clicked, this,
                &QDialog::reject);
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(label_);
        layout->addWidget(bar);
        layout->addWidget(buttons_);
    }

    void reject() override {
        stopped_ = true;
        buttons_->setEnabled(false);
        label_->setText(QStringLiteral("Stopping..."));
    }
    bool isAbortRequested() override { return stopped_; }

private:
    const desktop::ArrowCursor asking_;
    QLabel* label_;
    QDialogButtonBox* buttons_;
    std::atomic<bool> stopped_ = false;
};

StoreAnswer reachDatabase(IQXSession& session, bool (IQXSession::*work)(), const QString& doing) {
    WaitingDialog dialog(doing);
    // Before the work begins: what that asks in boxes of its own comes up in front.
    QMetaObject::invokeMethod(&dialog, &QWidget::show, Qt::QueuedConnection);
    bool isDone = false;
    session.setAbortProc(&dialog);
    desktop::Application::Get().RunAndWait([&] { isDone = (session.*work)(); }, [&] { dialog.reject(); }, blink);
    session.setAbortProc(nullptr);
    // Where it came up just as the work ended, it would take the focus along.
    if (dialog.isVisible() && QApplication::applicationState() == Qt::ApplicationActive)
        dialog.parentWidget()->activateWindow();
    if (isDone) return StoreAnswer::Done;
    if (!dialog.isAbortRequested()) return StoreAnswer::Refused;
    getLastError();
    return StoreAnswer::Stopped;
}

StoreAnswer reach(IQXSession& session, bool (IQXSession::*work)(), const char* doing) {
    if (session.getProvider().getType() == prtDatabase) return reachDatabase(session, work, QLatin1String(doing));
    return (session.*work)() ? StoreAnswer::Done : StoreAnswer::Refused;
}

} // namespace

StoreAnswer loadFromStore(IQXSession& session) { return reach(session, &IQXSession::load, "Opening project"); }

StoreAnswer saveInStore(IQXSession& session) { return reach(session, &IQXSession::save, "Saving project"); }
