#pragma once

namespace desktop {

struct LockKeys {
    bool caps = false;
    bool num = false;
    bool scroll = false;
};

// As the X server has them, which a far one takes its time to tell. On other displays the keyboard's lights show them;
// all are off where there are none.
LockKeys ReadLockKeys();

} // namespace desktop
