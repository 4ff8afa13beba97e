#pragma once

namespace desktop {

struct LockKeys {
    bool caps = false;
    bool num = false;
    bool scroll = false;
};

// As the keyboard's lights show them; all off where there are none.
LockKeys ReadLockKeys();

} // namespace desktop
