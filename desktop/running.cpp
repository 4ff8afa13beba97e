// One program for all files: what the file manager opens while the program runs comes up there, as a second program
// with the same file would save over what the first one saved.

#include "desktop/Application.h"
#include "desktop/MainFrame.h"

#include <QDir>
#include <QFileInfo>
#include <QLocalServer>
#include <QLocalSocket>
#include <QRegularExpression>
#include <QStandardPaths>

namespace desktop {

static constexpr int longestSilence = 2000, untilNextTry = 200; // milliseconds
static constexpr char endOfFile = '\n', taken = 'y';

// In a folder that only this user can enter. Whoever is logged in twice has a program in each session.
static QString MeetingPlace() {
    const QByteArray session = qgetenv("WAYLAND_DISPLAY") + qgetenv("DISPLAY");
    const QString name = QApplication::applicationName() + '-' + QString::fromLatin1(session.toHex());
    return QDir(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation)).filePath(name);
}

// A name may hold anything but a zero.
static QByteArray Packed(const QStringList& files) {
    QByteArray all;
    for (const QString& file : files) all += QFile::encodeName(QFileInfo(file).absoluteFilePath()) + '\0';
    return all + endOfFile;
}

bool Application::HandOver() {
    const QStringList files = arguments().mid(1).filter(QRegularExpression(QStringLiteral("^[^-]")));
    QLocalSocket other;
    other.connectToServer(MeetingPlace());
    if (!other.waitForConnected(longestSilence)) {
        Listen();
        return false;
    }
    if (files.isEmpty()) return false;
    other.write(Packed(files));
    char answer = 0;
    return other.waitForReadyRead(longestSilence) && other.getChar(&answer) && answer == taken;
}

void Application::Listen() {
    auto* server = new QLocalServer(this);
    server->setSocketOptions(QLocalServer::UserAccessOption);
    QLocalServer::removeServer(MeetingPlace()); // what a program left that was killed
    server->listen(MeetingPlace());
    connect(server, &QLocalServer::newConnection, this, [this, server] {
        QLocalSocket* other = server->nextPendingConnection();
        connect(other, &QLocalSocket::disconnected, other, &QObject::deleteLater);
        connect(other, &QLocalSocket::readyRead, this, [this, other] {
            const QByteArray all = other->peek(other->bytesAvailable());
            if (!all.endsWith(QByteArray(1, '\0') + endOfFile)) return;
            other->readAll();
            other->putChar(taken);
            other->flush();
            for (const QByteArray& name : all.chopped(2).split('\0')) OpenSoon(QFile::decodeName(name));
        });
    });
}

// Not in the midst of a command or behind a question.
void Application::OpenSoon(const QString& file) {
    QTimer::singleShot(0, this, [this, file] {
        if (depth_ > 1 || activeModalWidget()) {
            QTimer::singleShot(untilNextTry, this, [this, file] { OpenSoon(file); });
            return;
        }
        if (mainFrame_) {
            mainFrame_->setWindowState((mainFrame_->windowState() & ~Qt::WindowMinimized) | Qt::WindowActive);
            mainFrame_->raise();
            mainFrame_->activateWindow();
        }
        OpenDocumentFile(file);
    });
}

} // namespace desktop
