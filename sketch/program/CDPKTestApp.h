#pragma once

#include "desktop/Application.h"

class CDPKTestApp : public desktop::Application {
public:
    CDPKTestApp(int& argc, char** argv);

    // Opens the window with the files of the command line, or with a new sketch.
    void Start();
    QIcon GetCommandIcon(int command) const override;

private:
    void ShowAbout();

    desktop::DocumentTemplate* sketches_;
};
