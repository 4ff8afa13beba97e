#pragma once

class DPKExtContext;

// Whether the solve has given lines another direction by putting both ends of a side on one spot. There all may hold,
// since a side without length has any direction, and those beside it fall into one line. But whoever gives a direction
// means sides.
//
// A side is a line on which two points lie, each of which also lies on something else. Ends that incidences or a
// distance of 0 put on one spot are meant to meet.
bool DPKIsAnySideGone(const DPKExtContext& context);
