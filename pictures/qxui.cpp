// picture_qxui WORKSPACE PICTURE: the last schedule of its project, beside what the project allows.

#include "pictures/Picture.h"
#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/session/QXUISession.h"

int main(int argc, char** argv) {
    if (argc != 3) return 2;
    const Picture picture;
    int arguments = 2;
    QXUIApp program(arguments, argv);
    if (!program.start(program.arguments().mid(1))) return 1;
    QXUISession& project = *program.getActiveProject();
    if (project.getSolutions().empty()) return 1;
    project.openMultiview(project.getSolutions().back());
    program.getFrame()->showNormal();
    program.getFrame()->resize(960, 600);
    program.Execute(cmdWorkspaceBar); // room for the charts
    return Picture::Take(QString::fromLocal8Bit(argv[2]));
}
