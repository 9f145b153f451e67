#pragma once

#include <atomic>
#include <chrono>
#include <memory>
#include <thread>

/** A value that any thread reads without waiting, while another one replaces it.

    Whoever replaces it waits until nobody reads the former value any more, and deletes it: an audio thread neither
    takes a lock nor frees memory. A reader must not replace what it reads.
*/
template <class Value>
class CZTPublished
{
public:
    class Reader
    {
    public:
        explicit Reader (const CZTPublished& owner) : readers (owner.readers)
        {
            ++readers;
            value = owner.current;
        }
        ~Reader() { --readers; }
        Reader (const Reader&) = delete;
        Reader& operator= (const Reader&) = delete;

        const Value& operator*() const { return *value; }
        const Value* operator->() const { return value; }

    private:
        std::atomic<uint32_t>& readers;
        const Value* value;
    };

    CZTPublished() = default;
    ~CZTPublished() { delete current.load(); }

    /** One caller at a time. */
    void publish (std::unique_ptr<const Value> next)
    {
        const std::unique_ptr<const Value> former (current.exchange (next.release()));
        while (readers != 0)
            std::this_thread::sleep_for (std::chrono::microseconds (20));
    }

    Reader read() const { return Reader (*this); }

private:
    std::atomic<const Value*> current{ new Value() };
    mutable std::atomic<uint32_t> readers{ 0 };
};
