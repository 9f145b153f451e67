#pragma once

#include "ZTToolkit.h"

#include <cstdint>
#include <cstring>
#include <type_traits>

namespace DMixer
{

/**
    The cell that carries any property value, of 1024 bytes and without a type tag: the property's value type
    tells how to read it. A new cell is all zero, so a value nobody wrote reads as 0, false or the empty text.

    For information queries the cell is a slot instead, holding the address of the caller's juce::var.
*/
struct PropValue
{
    static constexpr std::size_t kSize = 1024;
    static constexpr std::size_t kMaxTextBytes = 1022; ///< UTF-8, without the terminating NUL

    PropValue() = default;

    /** A cell whose information slot is the given value. */
    explicit PropValue (juce::var& infoSlot) { SetPointer (&infoSlot); }

    static PropValue FromInt (std::int32_t v)
    {
        return Made ([v] (PropValue& cell) { cell.SetInt (v); });
    }
    static PropValue FromBool (bool v) { return FromInt (v ? 1 : 0); }
    static PropValue FromFloat (float v)
    {
        return Made ([v] (PropValue& cell) { cell.SetFloat (v); });
    }
    static PropValue FromInt64 (std::uint64_t v)
    {
        return Made ([v] (PropValue& cell) { cell.SetInt64 (v); });
    }
    static PropValue FromString (const juce::String& v)
    {
        return Made ([&v] (PropValue& cell) { cell.SetString (v); });
    }
    static PropValue FromPointer (void* v)
    {
        return Made ([v] (PropValue& cell) { cell.SetPointer (v); });
    }

    std::int32_t GetInt() const { return Read<std::int32_t>(); }
    bool GetBool() const { return GetInt() != 0; }
    float GetFloat() const { return Read<float>(); }
    std::uint64_t GetInt64() const { return Read<std::uint64_t>(); }
    void* GetPointer() const { return Read<void*>(); }

    /** The text up to its NUL, or up to the end of the cell when somebody left the NUL out. */
    juce::String GetString() const;

    void SetInt (std::int32_t v) { Write (v); }
    void SetBool (bool v) { Write<std::int32_t> (v ? 1 : 0); }
    void SetFloat (float v) { Write (v); }
    void SetInt64 (std::uint64_t v) { Write (v); }
    void SetPointer (void* v) { Write (v); }

    /** Cuts the text to kMaxTextBytes, never inside a character. */
    void SetString (const juce::String&);

    /** The caller's value in an information query, null when there is none. */
    juce::var* GetInfoSlot() const { return static_cast<juce::var*> (GetPointer()); }

    alignas (8) unsigned char bytes[kSize]{};

private:
    template <typename Writer>
    static PropValue Made (Writer&& write)
    {
        PropValue cell;
        write (cell);
        return cell;
    }

    template <typename T>
    T Read() const
    {
        T v;
        std::memcpy (&v, bytes, sizeof (v));
        return v;
    }

    template <typename T>
    void Write (T v)
    {
        std::memcpy (bytes, &v, sizeof (v));
    }
};

static_assert (sizeof (PropValue) == PropValue::kSize && std::is_trivially_copyable_v<PropValue>);

} // namespace DMixer
