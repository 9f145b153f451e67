#pragma once

#include "driver/common/CZTLogger.h"
#include "driver/kernel/IOUserClient.h"
#include "driver/system/CSession.h"
#include <algorithm>
#include <cstring>
#include <vector>

/** One request of a program: the record it sent, and the room for the answer.

    What the program sent is read through copies only, bounded by the size that it gave. A refused request has
    a reply of length 0; everything else that an operation has to say stands in the reply itself.
*/
class MessengerCall
{
public:
    MessengerCall (CSession& callingSession, const void* inputRecord, size_t inputRecordSize,
                   void* outputRecord, size_t outputCapacity)
        : session (callingSession), input (static_cast<const uint8_t*> (inputRecord)),
          inputSize (inputRecordSize), output (static_cast<uint8_t*> (outputRecord)),
          capacity (outputCapacity)
    {
    }

    CSession& session;
    const uint8_t* const input;
    const size_t inputSize;
    uint8_t* const output;
    const size_t capacity;

    size_t ReplyLength() const { return replyLength; }

    /** What the call itself returns: success, unless there is nobody to ask. */
    IOReturn KernelReturn = kIOReturnSuccess;

    /** False when the request is too short for the record. */
    template <class Record>
    bool Read (Record& record, size_t offset = 0) const
    {
        if (inputSize < offset + sizeof (Record))
            return false;
        std::memcpy (&record, input + offset, sizeof (Record));
        return true;
    }

    /** Records that follow each other. They must be there. */
    template <class Record>
    std::vector<Record> ReadArray (size_t offset, size_t count) const
    {
        std::vector<Record> records (count);
        if (count > 0)
            std::memcpy (records.data(), input + offset, count * sizeof (Record));
        return records;
    }

    /** The same for a request that is answered with a status. Nothing is done for a program that leaves no
        room for it. */
    template <class Record>
    bool ReadRequest (Record& record) const
    {
        return capacity >= sizeof (ZTK2Status) && Read (record);
    }

    ZTK2Status Refuse (ZTK2Status status = kZTK2ErrInvalidBuffer)
    {
        replyLength = 0;
        return status;
    }

    /** Exactly this record; refused when there is no room for it. */
    template <class Record>
    ZTK2Status Reply (const Record& record)
    {
        if (capacity < sizeof (Record))
            return Refuse();
        std::memcpy (output, &record, sizeof (Record));
        replyLength = sizeof (Record);
        return kZTK2OK;
    }

    ZTK2Status ReplyStatus (ZTK2Status status)
    {
        Reply (status);
        return status;
    }

    /** A status, and zeros up to the end of the program's buffer. */
    ZTK2Status ReplyStatusOverWholeBuffer (ZTK2Status status)
    {
        if (capacity < sizeof (status))
            return Refuse();
        std::memset (output, 0, capacity);
        std::memcpy (output, &status, sizeof (status));
        replyLength = capacity;
        return status;
    }

    /** An information record: as much of it as there is room for, and zeros in what remains. */
    template <class Record>
    ZTK2Status ReplyInfo (const Record& record)
    {
        if (capacity == 0)
            return Refuse();
        replyLength = std::min (capacity, sizeof (Record));
        std::memset (output, 0, capacity);
        std::memcpy (output, &record, replyLength);
        return kZTK2OK;
    }

    /** Ends a reply with records that follow each other. There must be room for them. */
    template <class Record>
    void ReplyArray (size_t offset, const Record* records, size_t count)
    {
        if (count > 0)
            std::memcpy (output + offset, records, count * sizeof (Record));
        replyLength = offset + count * sizeof (Record);
    }

    /** For replies that were written straight into the output. */
    void SetReplyLength (size_t length) { replyLength = std::min (length, capacity); }

private:
    size_t replyLength = 0;
};
