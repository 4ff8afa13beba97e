#pragma once

// Whoever starts a long calculation may stop it: the calculation asks between its steps.
class TQXAbortProc {
public:
    virtual bool isAbortRequested() = 0;
    virtual ~TQXAbortProc() = default;
};
