// picture_tamrel SKETCH PICTURE: the sketch under its dimensions.

#include "pictures/Picture.h"
#include "sketch/program/CDPKTestApp.h"
#include "sketch/program/program_commands.h"

int main(int argc, char** argv) {
    if (argc != 3) return 2;
    const Picture picture;
    // Two arguments show the program the sketch but not the path of the picture.
    int arguments = 2;
    CDPKTestApp program(arguments, argv);
    program.Start();
    program.GetMainFrame()->showNormal();
    program.GetMainFrame()->resize(1200, 720);
    // The new size must reach the window first, or FitAll could fit the sketch to the old one.
    QCoreApplication::processEvents();
    program.Execute(FitAll);
    return Picture::Take(QString::fromLocal8Bit(argv[2]));
}
