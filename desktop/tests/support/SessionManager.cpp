/*
 * Runs a small session manager in a forked child and steers it from the test over two pipes.
 * Single letters go to the child, 'l' to log off and 'd' to end the programs; back come its
 * network address, once, and then 'y' or 'n' for a completed log-off. The constructor puts that
 * address into the environment, so it has to run before the programs start. In the child one poll
 * loop handles both commands and ICE messages, so the shared state needs no lock.
 */
#include "desktop/tests/support/SessionManager.h"

#include <csignal>
#include <cstdlib>
#include <vector>

#include <X11/SM/SMlib.h>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// The child's whole state, which the callbacks reach through their data pointer. A program is in
// greeted from its registration until its first save is done.
struct Server {
    std::vector<SmsConn> programs;
    std::vector<SmsConn> greeted; // whoever registers is asked to save once, and answers that first
    std::vector<IceConn> connections;
    int waiting = 0; // for so many answers
    bool isAsked = false, isCancelled = false;
    int answers;

    void answer(SmsConn from) {
        // This answer belongs to the greeting and doesn't count for a log-off, but it may be the
        // last one that a postponed log-off was held up by.
        if (std::erase(greeted, from)) return logOff();
        // With two programs waiting goes from 2 to 1 and returns, then to 0 and goes on. If it is
        // 0 beforehand, no log-off is under way.
        if (waiting == 0 || --waiting > 0) return;
        for (const SmsConn program : programs) isCancelled ? SmsShutdownCancelled(program) : SmsSaveComplete(program);
        const char text = isCancelled ? 'n' : 'y';
        [[maybe_unused]] const auto written = write(answers, &text, 1);
    }
    void carryOut(char command) {
        if (command == 'd')
            for (const SmsConn program : programs) SmsDie(program);
        if (command != 'l') return;
        isAsked = true;
        logOff();
    }
    // Called when the command comes and again after each greeting's answer, so whichever is later
    // starts the round.
    void logOff() {
        if (!isAsked || !greeted.empty()) return;
        // Clearing isAsked keeps later greetings from starting a second round; a refusal from the
        // round before must not count either.
        isAsked = isCancelled = false;
        waiting = int(programs.size());
        for (const SmsConn program : programs) SmsSaveYourself(program, SmSaveBoth, True, SmInteractStyleAny, False);
    }
};

// SMlib calls this for each new client. The mask has to name the callbacks that are filled in
// below.
Status addProgram(SmsConn connection, SmPointer data, unsigned long* mask, SmsCallbacks* callbacks, char**) {
    auto* server = static_cast<Server*>(data);
    server->programs.push_back(connection);
    *mask = SmsRegisterClientProcMask | SmsInteractRequestProcMask | SmsInteractDoneProcMask |
            SmsSaveYourselfRequestProcMask | SmsSaveYourselfP2RequestProcMask | SmsSaveYourselfDoneProcMask |
            SmsCloseConnectionProcMask | SmsSetPropertiesProcMask | SmsDeletePropertiesProcMask |
            SmsGetPropertiesProcMask;
    callbacks->register_client = {[](SmsConn program, SmPointer all, char* before) -> Status {
                                      // An ID from an earlier session is refused; the client is
                                      // then expected to register again without one.
                                      if (before) return 0;
                                      char* id = SmsGenerateClientID(program);
                                      SmsRegisterClientReply(program, id ? id : const_cast<char*>("1"));
                                      static_cast<Server*>(all)->greeted.push_back(program);
                                      SmsSaveYourself(program, SmSaveLocal, False, SmInteractStyleNone, False);
                                      return 1;
                                  },
                                  data};
    callbacks->interact_request = {[](SmsConn program, SmPointer, int) { SmsInteract(program); }, data};
    callbacks->interact_done = {[](SmsConn, SmPointer all, Bool isCancelled) {
                                    // One refusal decides for all, and a later consent doesn't
                                    // undo it. The result still waits for the last program's save.
                                    if (isCancelled) static_cast<Server*>(all)->isCancelled = true;
                                },
                                data};
    callbacks->save_yourself_request = {[](SmsConn, SmPointer, int, Bool, int, Bool, Bool) {}, data};
    callbacks->save_yourself_phase2_request = {[](SmsConn program, SmPointer) { SmsSaveYourselfPhase2(program); },
                                               data};
    callbacks->save_yourself_done = {
        [](SmsConn program, SmPointer all, Bool) { static_cast<Server*>(all)->answer(program); }, data};
    callbacks->close_connection = {[](SmsConn program, SmPointer all, int count, char** reasons) {
                                       // Both lists must forget the program before SmsCleanUp
                                       // frees it, or a later round would send to a dangling
                                       // pointer.
                                       std::erase(static_cast<Server*>(all)->programs, program);
                                       std::erase(static_cast<Server*>(all)->greeted, program);
                                       SmFreeReasons(count, reasons);
                                       SmsCleanUp(program);
                                   },
                                   data};
    callbacks->set_properties = {[](SmsConn, SmPointer, int count, SmProp** properties) {
                                     // The callback owns the properties and their array, so both
                                     // are released here.
                                     for (int i = 0; i < count; ++i) SmFreeProperty(properties[i]);
                                     std::free(properties);
                                 },
                                 data};
    callbacks->delete_properties = {[](SmsConn, SmPointer, int, char**) {}, data};
    callbacks->get_properties = {[](SmsConn program, SmPointer) { SmsReturnProperties(program, 0, nullptr); }, data};
    return 1;
}

[[noreturn]] void serve(int commands, int answers) {
    // Otherwise the child could outlive a test that crashes.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    Server server;
    server.answers = answers;
    IceSetIOErrorHandler([](IceConn) {}); // a program that is gone is no reason to end
    char failure[256];
    int count = 0;
    IceListenObj* listeners = nullptr;
    const auto letIn = [](char*) -> Bool { return True; };
    if (!SmsInitialize(const_cast<char*>("test"), const_cast<char*>("1"), addProgram, &server, letIn, sizeof failure,
                       failure) ||
        !IceListenForConnections(&count, &listeners, sizeof failure, failure))
        _exit(1);
    for (int i = 0; i < count; ++i) IceSetHostBasedAuthProc(listeners[i], letIn);
    // The line break tells the constructor where the address ends. As it is sent after listening
    // has begun, programs can connect once the constructor returns.
    const std::string place = IceComposeNetworkIdList(count, listeners) + std::string("\n");
    [[maybe_unused]] const auto written = write(answers, place.data(), place.size());

    while (true) {
        // Rebuilt each time in a fixed order: commands, listeners, connections. With two
        // listeners, entry 3 is connections[0]. Connections accepted below are appended, so these
        // positions still hold.
        std::vector<pollfd> all{{commands, POLLIN, 0}};
        for (int i = 0; i < count; ++i) all.push_back({IceGetListenConnectionNumber(listeners[i]), POLLIN, 0});
        for (const IceConn each : server.connections) all.push_back({IceConnectionNumber(each), POLLIN, 0});
        poll(all.data(), all.size(), -1);
        if (all[0].revents) {
            char command;
            if (read(commands, &command, 1) != 1) _exit(0);
            server.carryOut(command);
        }
        for (int i = 0; i < count; ++i)
            if (all[1 + i].revents) {
                IceAcceptStatus status;
                if (const IceConn made = IceAcceptConnection(listeners[i], &status)) server.connections.push_back(made);
            }
        for (std::size_t i = 1 + count; i < all.size(); ++i) {
            const IceConn each = server.connections[i - 1 - count];
            if (!all[i].revents) continue;
            if (IceProcessMessages(each, nullptr, nullptr) == IceProcessMessagesSuccess) continue;
            // Erasing shifts the positions that follow, so the loop stops; input still unread
            // shows up in the next poll.
            std::erase(server.connections, each);
            break;
        }
    }
}

} // namespace

SessionManager::SessionManager() {
    int commands[2], answers[2];
    if (pipe(commands) != 0 || pipe(answers) != 0) std::abort();
    child = fork();
    if (child < 0) std::abort();
    if (child == 0) {
        close(commands[1]);
        serve(commands[0], answers[1]);
    }
    close(commands[0]);
    // With this copy open, reading would never see the end of the pipe when the child dies.
    close(answers[1]);
    toChild = commands[1];
    fromChild = answers[0];
    std::string place;
    for (char c; read(fromChild, &c, 1) == 1 && c != '\n';) place += c;
    setenv("SESSION_MANAGER", place.c_str(), 1);
}

SessionManager::~SessionManager() {
    // Harmless if askToLogOff has killed it already: until waitpid the process ID stays taken.
    kill(child, SIGKILL);
    close(toChild);
    waitpid(child, nullptr, 0);
    close(fromChild);
}

bool SessionManager::askToLogOff() {
    constexpr int longest = 20'000; // milliseconds
    char answer = 0;
    pollfd reply{fromChild, POLLIN, 0};
    if (write(toChild, "l", 1) != 1) return false;
    // Without a reply in 20 seconds the child is killed, its end of the pipe closes, and the read
    // below gets nothing, which gives false.
    if (poll(&reply, 1, longest) != 1) kill(child, SIGKILL); // who still waits for it hears that
    return read(fromChild, &answer, 1) == 1 && answer == 'y';
}

// Doesn't wait: the child sends no reply to this command.
void SessionManager::endPrograms() { [[maybe_unused]] const auto written = write(toChild, "d", 1); }
