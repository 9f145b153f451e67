#pragma once

#include "client/ZTListener.h"

class Rack_EditText;

class Rack_EditTextListener : public ZTListener
{
public:
    /** On every letter typed. */
    virtual void TextChanged (Rack_EditText*) {}
    /** Only for a pressed Return key, not when the field merely loses the keyboard. */
    virtual void ReturnKeyPressed (Rack_EditText*) {}
    virtual void EscapeKeyPressed (Rack_EditText*) {}
    /** True when it has moved the keyboard itself. Only a field's first listener is asked. */
    virtual bool TabKeyPressed (Rack_EditText*, bool shift) { return false; }
    /** The field was left with another text than before. */
    virtual void TextWasEdited (Rack_EditText*) {}
};
