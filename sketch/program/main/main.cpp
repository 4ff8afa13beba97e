// tamrel [sketch...]: draws sketches and solves their constraints.

#include "sketch/program/CDPKTestApp.h"

int main(int argc, char** argv) {
    CDPKTestApp program(argc, argv);
    if (program.HandOver()) return 0;
    program.Start();
    return CDPKTestApp::exec();
}
