/*
 * Starts the program unless HandOver succeeds; a failed start exits with 1.
 */
#include "scheduler/ui/app/QXUIApp.h"

int main(int argc, char** argv) {
    QXUIApp app(argc, argv);
    app.RegisterFileTypes();
    if (app.HandOver()) return 0;
    return app.start(app.arguments().mid(1)) ? app.exec() : 1;
}
