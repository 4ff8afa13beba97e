#pragma once

#include "scheduler/base/TSDMap.h"
#include "scheduler/base/dstring.h"

// The variables of a request to a gateway program of a web server, in their order. Reading consumes the request.
class CGIQuery {
public:
    explicit CGIQuery(bool parse = true);

    bool isQuery() const { return isQuery_; } // the last reading met GET or POST
    void parseVariables();
    const TSDMap<dstring, dstring>& getVariables() const { return variables_; }

private:
    TSDMap<dstring, dstring> variables_;
    bool isQuery_ = false;

    void append(dstring piece);
    void parseQueryString();
    void parseBody();
};
