#pragma once

// Asked by long calculations, on their own thread, whether they should stop. The window supplies the object and
// keeps it.
class TQXAbortProc {
public:
    virtual bool isAbortRequested() = 0;
    virtual ~TQXAbortProc() = default;
};
