#pragma once
// Keys as a keyboard sends them, for what offscreen windows don't know: which of them are on the keypad.
//
//     XServer server; // before the application is made
//     RealKeyboard keyboard;
//     ...
//     keyboard.Press(RealKeyboard::KeypadPlus); // goes where the focus is

#include <sys/uio.h>
#include <xcb/xcb.h>
#include <xcb/xcbext.h>

#include <array>
#include <cstdint>

class RealKeyboard {
public:
    // As the server numbers them.
    enum Key : std::uint8_t { KeypadMinus = 82, KeypadPlus = 86 };

    RealKeyboard() : connection_(xcb_connect(nullptr, nullptr)) {}
    ~RealKeyboard() { xcb_disconnect(connection_); }
    RealKeyboard(const RealKeyboard&) = delete;
    RealKeyboard& operator=(const RealKeyboard&) = delete;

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

    xcb_connection_t* connection_;
};
