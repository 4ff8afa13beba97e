#pragma once

#include <csignal>
#include <cstdlib>
#include <string>

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

// An X server of the test's own; programs that start afterwards show their windows there.
class XServer {
public:
    XServer() {
        int ready[2];
        if (pipe(ready) != 0) return;
        server = fork();
        if (server == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            const std::string number = std::to_string(ready[1]);
            // It would reset itself between two programs, and turn away the second one meanwhile.
            execlp("Xvfb", "Xvfb", "-displayfd", number.c_str(), "-nolisten", "tcp", "-noreset", nullptr);
            _exit(1);
        }
        close(ready[1]);
        std::string name = ":";
        for (char c; read(ready[0], &c, 1) == 1 && c != '\n';) name += c;
        close(ready[0]);
        setenv("DISPLAY", name.c_str(), 1);
        setenv("QT_QPA_PLATFORM", "xcb", 1);
        setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1); // no desktop around it
    }
    ~XServer() {
        if (server <= 0) return; // no process but this one's children may hear of it
        kill(server, SIGTERM);
        waitpid(server, nullptr, 0);
    }

private:
    pid_t server = -1;
};
