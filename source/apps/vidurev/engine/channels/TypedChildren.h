#pragma once

#include "engine/model/CMxBase.h"

/** The children of one type as their class, first to last or last to first:

        for (auto* input : TypedChildren<CMxInput> (mixer, kInput)) ...

    Children may go while they are walked.
*/
template <typename Class>
class TypedChildren
{
public:
    enum Order
    {
        forwards = 1,
        backwards = -1
    };

    TypedChildren (const CMxBase& parent, DMixer::ObjectType type, Order order = forwards)
        : m_children (parent.ChildrenOfType (type)), m_order (order)
    {
    }

    struct End
    {
    };

    class Iterator
    {
    public:
        Iterator (const juce::OwnedArray<CMxBase>& children, Order order)
            : m_children (children), m_order (order), m_index (order == forwards ? 0 : children.size() - 1)
        {
        }

        Class* operator*() const { return static_cast<Class*> (m_children.getUnchecked (m_index)); }
        bool operator!= (End) const { return juce::isPositiveAndBelow (m_index, m_children.size()); }
        Iterator& operator++()
        {
            m_index = m_order == forwards ? m_index + 1 : std::min (m_index, m_children.size()) - 1;
            return *this;
        }

    private:
        const juce::OwnedArray<CMxBase>& m_children;
        Order m_order;
        int m_index;
    };

    Iterator begin() const { return { m_children, m_order }; }
    End end() const { return {}; }

private:
    const juce::OwnedArray<CMxBase>& m_children;
    Order m_order;
};
