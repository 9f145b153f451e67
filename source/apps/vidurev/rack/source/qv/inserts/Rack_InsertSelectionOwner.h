#pragma once

/** Hears which slot was chosen in a column of slots. */
class Rack_InsertSelectionOwner
{
public:
    virtual ~Rack_InsertSelectionOwner() = default;

    virtual void InsertSelectionChanged() = 0;
};
