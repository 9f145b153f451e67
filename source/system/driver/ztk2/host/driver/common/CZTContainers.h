/*
 * Three ways to keep counted references to objects: packed in order, in numbered slots, or
 * chained. In each, adding takes its reference only once there is memory for the new entry, so a
 * failed add leaves both the container and the object as they were. Removal first brings the
 * container into its new state and gives up the reference last, since that may destroy the object
 * and run its destructor. The array and the table share one growth routine and never shrink.
 */
#pragma once

#include "driver/common/CZTK2Object.h"
#include <memory>
#include <new>

/** The driver's containers. They hold a reference to each object and are not locked: their owners lock around
    them. Growing doubles the room, from 16 on; when memory runs out nothing is added. */

namespace ZTContainerDetail
{
constexpr uint32_t firstCapacity = 16;

/** False when there is no memory for more slots; the old ones stay as they are then. */
template <class Object>
bool grow (std::unique_ptr<Object*[]>& slots, uint32_t& capacity)
{
    const uint32_t newCapacity = capacity == 0 ? firstCapacity : capacity * 2;
    // The braces set the new slots to null. CZTTable depends on that, because it takes a null slot
    // for a free one.
    std::unique_ptr<Object*[]> larger (new (std::nothrow) Object* [newCapacity] {});
    if (larger == nullptr)
        return ZTOUT_OF_MEMORY();
    // On the first call the capacity is still 0 and there are no slots, so the copied range is
    // empty.
    std::copy (slots.get(), slots.get() + capacity, larger.get());
    slots = std::move (larger);
    capacity = newCapacity;
    return true;
}
} // namespace ZTContainerDetail

/** A dense array: the objects keep their order, and removal closes the gap. */
template <class Object>
class CZTDynamicArray
{
public:
    CZTDynamicArray() = default;
    ~CZTDynamicArray() { RemoveAll(); }
    CZTDynamicArray (const CZTDynamicArray&) = delete;
    CZTDynamicArray& operator= (const CZTDynamicArray&) = delete;

    ZTK2Status Add (Object* object)
    {
        if (m_count == m_capacity && ! ZTContainerDetail::grow (m_objects, m_capacity))
            return kZTK2ErrNotEnoughMem;
        object->AddRef();
        m_objects[m_count++] = object;
        return kZTK2OK;
    }

    // Only the first match goes. An object that was added twice holds two references and needs two
    // calls.
    void Remove (Object* object)
    {
        for (uint32_t i = 0; i < m_count; ++i)
            if (m_objects[i] == object)
                return RemoveAtIndex (i);
    }

    void RemoveAtIndex (uint32_t index)
    {
        if (index >= m_count)
            return;
        Object* const removed = m_objects[index];
        // Removing index 1 from A, B, C first gives A, C, C; the last place is then cleared and
        // the count drops to 2.
        std::copy (m_objects.get() + index + 1, m_objects.get() + m_count, m_objects.get() + index);
        m_objects[--m_count] = nullptr;
        removed->RemoveRef();
    }

    void RemoveAll()
    {
        // Going from the back means that nothing has to be moved to close a gap.
        while (m_count > 0)
            RemoveAtIndex (m_count - 1);
    }

    // Unlike operator[], this checks neither index: both must be below NumObjects().
    void Swap (uint32_t a, uint32_t b) { std::swap (m_objects[a], m_objects[b]); }

    uint32_t NumObjects() const { return m_count; }
    Object* operator[] (uint32_t index) const { return index < m_count ? m_objects[index] : nullptr; }
    // These pointers hold only until the next Add that grows, which moves everything to a new
    // block.
    Object* const* begin() const { return m_objects.get(); }
    Object* const* end() const { return m_objects.get() + m_count; }

private:
    std::unique_ptr<Object*[]> m_objects;
    uint32_t m_count = 0;
    uint32_t m_capacity = 0;
};

/** Slots with holes: an object's slot number is its handle and stays the same as long as it is in the
    table. */
template <class Object>
class CZTTable
{
public:
    CZTTable() = default;
    ~CZTTable()
    {
        // The loop runs to the capacity and not to the count, because with holes an object can sit
        // at a slot number above the count.
        for (uint32_t i = 0; i < m_capacity; ++i)
            RemoveAtIndex (i);
    }
    CZTTable (const CZTTable&) = delete;
    CZTTable& operator= (const CZTTable&) = delete;

    ZTK2Status Add (Object* pObject, uint32_t* index)
    {
        if (! ZTASSERT (pObject != nullptr))
            return kZTK2ErrNullPointer;
        if (m_count == m_capacity && ! ZTContainerDetail::grow (m_slots, m_capacity))
            return kZTK2ErrNotEnoughMem;

        // Without holes the first free slot is the one numbered m_count, so that is tried first.
        // If it is taken there must be a hole, as fewer than m_capacity slots are in use, and the
        // search from 0 needs no bound. After A, B, C and the removal of slot 0, the count is 2,
        // slot 2 holds C, and the new object gets slot 0.
        uint32_t slot = m_count;
        if (m_slots[slot] != nullptr)
            for (slot = 0; m_slots[slot] != nullptr; ++slot)
            {
            }
        pObject->AddRef();
        m_slots[slot] = pObject;
        ++m_count;
        if (index != nullptr)
            *index = slot;
        return kZTK2OK;
    }

    void Remove (Object* object)
    {
        // Asking for null finds a free slot at most, and RemoveAtIndex ignores that.
        for (uint32_t i = 0; i < m_capacity; ++i)
            if (m_slots[i] == object)
                return RemoveAtIndex (i);
    }

    void RemoveAtIndex (uint32_t index)
    {
        if (index >= m_capacity || m_slots[index] == nullptr)
            return;
        --m_count;
        std::exchange (m_slots[index], nullptr)->RemoveRef();
    }

    uint32_t NumObjects() const { return m_count; }
    uint32_t Capacity() const { return m_capacity; }
    Object* operator[] (uint32_t index) const { return index < m_capacity ? m_slots[index] : nullptr; }

private:
    std::unique_ptr<Object*[]> m_slots;
    uint32_t m_count = 0;
    uint32_t m_capacity = 0;
};

/** A singly linked list. */
template <class Object>
class CZTLinkedList
{
public:
    CZTLinkedList() = default;
    ~CZTLinkedList()
    {
        // The head is the first match for its own object, so each round takes off exactly the
        // head, even if the object is in the list twice.
        while (m_head != nullptr)
            Remove (m_head->object);
    }
    CZTLinkedList (const CZTLinkedList&) = delete;
    CZTLinkedList& operator= (const CZTLinkedList&) = delete;

    ZTK2Status AddToFront (Object* object)
    {
        Node* const node = createNode (object, m_head);
        if (node == nullptr)
            return kZTK2ErrNotEnoughMem;
        m_head = node;
        // In an empty list the new node is the last one as well; AddToBack would otherwise replace
        // the head and lose it.
        if (m_tail == nullptr)
            m_tail = node;
        return kZTK2OK;
    }

    ZTK2Status AddToBack (Object* object)
    {
        Node* const node = createNode (object, nullptr);
        if (node == nullptr)
            return kZTK2ErrNotEnoughMem;
        (m_tail != nullptr ? m_tail->next : m_head) = node;
        m_tail = node;
        return kZTK2OK;
    }

    void Remove (Object* object)
    {
        Node* previous = nullptr;
        for (Node* node = m_head; node != nullptr; previous = node, node = node->next)
        {
            if (node->object != object)
                continue;
            (previous != nullptr ? previous->next : m_head) = node->next;
            // When the last node goes, its predecessor becomes the tail, or null if it was the
            // only one.
            if (m_tail == node)
                m_tail = previous;
            --m_count;
            delete node;
            object->RemoveRef();
            return;
        }
    }

    Object* FindObject (uint32_t index) const
    {
        const Node* node = m_head;
        // Index 2 takes two steps from the head; an index past the end runs into null.
        while (node != nullptr && index-- > 0)
            node = node->next;
        return node != nullptr ? node->object : nullptr;
    }

    uint32_t NumObjects() const { return m_count; }

private:
    struct Node
    {
        Object* object;
        Node* next;
    };

    Node* createNode (Object* object, Node* next)
    {
        Node* const node = new (std::nothrow) Node{ object, next };
        if (node == nullptr)
        {
            ZTOUT_OF_MEMORY();
            return nullptr;
        }
        object->AddRef();
        ++m_count;
        return node;
    }

    Node* m_head = nullptr;
    Node* m_tail = nullptr;
    uint32_t m_count = 0;
};
