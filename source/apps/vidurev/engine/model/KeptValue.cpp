#include "engine/model/KeptValue.h"

void KeptValue::Read (DMixer::PropValue& value) const
{
    if (integer != nullptr)
        value.SetInt (*integer);
    else if (longInteger != nullptr)
        value.SetInt64 (*longInteger);
    else if (number != nullptr)
        value.SetFloat (*number);
    else
        value.SetString (*text);
}

void KeptValue::Write (const DMixer::PropValue& value) const
{
    if (integer != nullptr)
        *integer = value.GetInt();
    else if (longInteger != nullptr)
        *longInteger = value.GetInt64();
    else if (number != nullptr)
        *number = value.GetFloat();
    else
        *text = value.GetString();
}
