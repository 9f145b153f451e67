#pragma once

#include "ZTToolkit.h"

/** The GUI toolkit inside a host that runs none for it: on a message thread of its own.

    Where the program has the toolkit running already, that one serves.
*/
namespace ZTGuiSupport
{
/** Keeps the toolkit running for its lifetime. The first one starts it, the last one ends it. Any thread. */
class User
{
public:
    User();
    ~User();

    /** Whether the toolkit was started for this one. */
    bool hasStarted() const { return started; }

private:
    const bool started;
    JUCE_DECLARE_NON_COPYABLE (User)
};

/** Does the work on the message thread, soon: it may hold nothing that ends before. Nothing happens when the toolkit
    doesn't run. What shows text waits until the product's typefaces are there. */
void call (std::function<void()> work, bool showsText = true);

/** How large the host wants its plug-ins: their questions follow, which have no window of the host's round them. Nothing
    happens where the toolkit is the program's own. Message thread only. */
void setScale (float);

// ---- host windows ----
//
// Message thread only. A host may close its window at any time.

/** Puts a component into a host's window, where it has its bounds. */
void zt_attachComponentToWindowRef (juce::Component&, void* window);

/** Empty when there is no such window. */
juce::Rectangle<int> zt_getNSViewRect (void* window);

/** Places an attached component where it was attached, moved by its properties "deltaX" and "deltaY". */
void zt_updateComponentPos (juce::Component&);

/** The window system shows and hides an attached component with its host's window. When that one is closed, the
    component is attached no longer. */
void zt_checkWindowVisibility (juce::Component&);

/** Passes a key that an attached component got on to the host's window. */
void zt_forwardCurrentKeyEventToHost (juce::Component&, const juce::KeyPress&);
} // namespace ZTGuiSupport
