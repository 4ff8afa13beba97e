// One program for all files: what the file manager opens while the program runs comes up there, as a second program
// with the same file would save over what the first one saved.

#include "desktop/Application.h"
#include "desktop/MainFrame.h"

#include <QDir>
#include <QFileInfo>
#include <QLocalServer>
#include <QLocalSocket>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>

namespace desktop {

static constexpr int longestSilence = 2000, untilNextTry = 200; // milliseconds

// What the two programs say: the files, "I can", "then do". Without the last word nothing opens, since the one that
// asked has waited too long and opened the files itself.
static constexpr char asked = '?', willing = 'y', agreed = '!';

// In a folder that only this user can enter; empty without one. Whoever is logged in twice has a program in each
// session.
static QString MeetingPlace() {
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    if (folder.isEmpty()) return {};
    const QByteArray session = qgetenv("WAYLAND_DISPLAY") + qgetenv("DISPLAY");
    const QString name = QApplication::applicationName() + '-' + QString::fromLatin1(session.toHex());
    return QDir(folder).filePath(name);
}

// A name may hold anything but a zero.
static QByteArray Packed(const QStringList& files) {
    QByteArray all;
    for (const QString& file : files) all += QFile::encodeName(QFileInfo(file).absoluteFilePath()) + '\0';
    return all + asked;
}

bool Application::HandOver() {
    const QStringList files = arguments().mid(1).filter(QRegularExpression(QStringLiteral("^[^-]")));
    const QString place = MeetingPlace();
    if (place.isEmpty()) return false;
    QLocalSocket other;
    other.connectToServer(place);
    if (!other.waitForConnected(longestSilence)) {
        Listen(place);
        return false;
    }
    if (files.isEmpty()) return false;
    other.write(Packed(files));
    char answer = 0;
    if (!other.waitForReadyRead(longestSilence) || !other.getChar(&answer) || answer != willing) return false;
    other.putChar(agreed);
    return other.waitForBytesWritten(longestSilence);
}

void Application::Listen(const QString& place) {
    auto* server = new QLocalServer(this);
    server->setSocketOptions(QLocalServer::UserAccessOption);
    QLocalServer::removeServer(place); // what a program left that was killed
    server->listen(place);
    connect(server, &QLocalServer::newConnection, this, [this, server] {
        QLocalSocket* other = server->nextPendingConnection();
        connect(other, &QLocalSocket::disconnected, other, &QObject::deleteLater);
        connect(other, &QLocalSocket::readyRead, this, [this, other] {
            const QByteArray all = other->peek(other->bytesAvailable()), end = QByteArray(1, '\0') + asked;
            if (all.endsWith(end)) {
                other->putChar(willing);
                other->flush();
            }
            if (!all.endsWith(end + agreed)) return;
            other->readAll();
            for (const QByteArray& name : all.chopped(end.size() + 1).split('\0')) arrived_ << QFile::decodeName(name);
            QTimer::singleShot(0, this, [this] {
                ComeUp();
                OpenArrived();
            });
        });
    });
    // What still waits behind the question whether to save opens in a program of its own.
    connect(this, &QCoreApplication::aboutToQuit, server, [this, server] {
        server->close();
        if (!arrived_.isEmpty()) QProcess::startDetached(applicationFilePath(), arrived_);
    });
}

// With the question that waits for an answer, if there is one.
void Application::ComeUp() {
    if (!mainFrame_ || !mainFrame_->isVisible()) return;
    mainFrame_->setWindowState((mainFrame_->windowState() & ~Qt::WindowMinimized) | Qt::WindowActive);
    for (QWidget* window : {static_cast<QWidget*>(mainFrame_.get()), activeModalWidget()}) {
        if (!window) continue;
        window->raise();
        window->activateWindow();
    }
}

// Not in the midst of a command or behind a question.
void Application::OpenArrived() {
    if (arrived_.isEmpty() || !mainFrame_ || !mainFrame_->isVisible()) return;
    if (depth_ > 1 || activeModalWidget()) {
        QTimer::singleShot(untilNextTry, this, [this] { OpenArrived(); });
        return;
    }
    while (!arrived_.isEmpty()) OpenDocumentFile(arrived_.takeFirst());
}

} // namespace desktop
