#include "strips/FaderGeometry.h"

float FaderGeometry::travel (int height) const
{
    return static_cast<float> (height - (2 * margin + (slotIsWhole ? cap : cap - 2 * overlap)));
}

float FaderGeometry::PixelsToValueDelta (float pixels, int height) const
{
    const auto room = travel (height);
    return room < 1 ? 0 : pixels / room;
}

float FaderGeometry::GetFaderTop (float position, int height) const
{
    const auto room = travel (height);
    return room - position * room - static_cast<float> (overlap) + static_cast<float> (margin);
}

bool FaderGeometry::capHolds (float y, float position, int height) const
{
    const auto top = GetFaderTop (position, height);
    return y >= top && y <= top + static_cast<float> (cap);
}
