#pragma once
// An X server of the test's own, with a keyboard. Offscreen windows don't know what keys are on the keypad, nor lock
// keys, nor a focus that somebody else may take.
//
//     RealDisplay display; // before the application is made
//     ...
//     display.Press(RealDisplay::KeypadPlus); // goes where the focus is
//
// The server ends with its last connection, so also after a crash.

#include <sys/uio.h>
#include <xcb/xcb.h>
#include <xcb/xcbext.h>

#include <array>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <string>

class RealDisplay {
public:
    // As the server numbers them.
    enum Key : std::uint8_t { CapsLock = 66, NumLock = 77, ScrollLock = 78, KeypadMinus = 82, KeypadPlus = 86 };

    RealDisplay() {
        std::array<char, 16> number{};
        if (!server_ || !std::fgets(number.data(), number.size(), server_))
            throw std::runtime_error("Xvfb doesn't start");
        const std::string name = ":" + std::to_string(std::atoi(number.data()));
        connection_ = xcb_connect(name.c_str(), nullptr);
        if (xcb_connection_has_error(connection_)) throw std::runtime_error("no connection to Xvfb");
        setenv("DISPLAY", name.c_str(), 1);
        setenv("QT_QPA_PLATFORM", "xcb", 1);
    }
    ~RealDisplay() {
        xcb_disconnect(connection_);
        pclose(server_);
    }
    RealDisplay(const RealDisplay&) = delete;
    RealDisplay& operator=(const RealDisplay&) = delete;

    void Press(Key key) {
        Send(XCB_KEY_PRESS, key);
        Send(XCB_KEY_RELEASE, key);
        xcb_flush(connection_);
    }

private:
    // The test extension's request for an event as if from a device. No library for it is needed for this one.
    void Send(std::uint8_t event, std::uint8_t key) {
        static xcb_extension_t testing{"XTEST", 0};
        constexpr std::uint8_t fakeInput = 2;
        std::array<std::uint8_t, 36> request{}; // the first four bytes are filled in by the library
        request[4] = event;
        request[5] = key;
        const xcb_protocol_request_t protocol{2, &testing, fakeInput, 1};
        std::array<iovec, 4> parts{}; // so are the first two
        parts[2] = {request.data(), request.size()};
        xcb_send_request(connection_, 0, &parts[2], &protocol);
    }

    FILE* server_ = popen("exec Xvfb -displayfd 1 -terminate -nolisten tcp -screen 0 1280x800x24 2>/dev/null", "r");
    xcb_connection_t* connection_ = nullptr;
};
