#pragma once

#include "widgets/Rack_Press.h"
#include "window/Rack_WindowRef.h"

class Rack_TextButton;

/** A row of a list that the user puts in order: a click selects it, a drag up or down gives it another place, a drag to
    the side uncovers a button that removes it.

    The rows lie one under the other in one parent. What a row stands for is the subclass's business.
*/
class Rack_OrderedView : public juce::Component, public Rack_WindowRef, public juce::Button::Listener
{
public:
    Rack_OrderedView (Rack_Window&, int index);
    ~Rack_OrderedView() override;

    //==================================================================================================================
    virtual juce::String getText() = 0;
    virtual bool isSelected() = 0;
    virtual void select() = 0;
    virtual bool canMoveOff() = 0;
    virtual bool canReorder() = 0;
    /** Whether it slides to the right, and not to the left, when it is to be removed. */
    virtual bool moveOffToRight() = 0;
    virtual void removeFromOrder() = 0;
    /** The user has dropped the row there. */
    virtual void moveOrder (int newIndex) = 0;
    /** The end of a press that moved nothing. */
    virtual void mouseUpOnOrder (const juce::MouseEvent&) = 0;
    virtual void doubleClickOrder() = 0;
    virtual bool shouldUseItalics() = 0;

    /** A number of the look-and-feel's plain backgrounds. */
    virtual int getBackgroundColor() { return isSelected() ? 6 : 0; }
    virtual juce::Justification getJustification() { return juce::Justification::centred; }
    /** Null for none. */
    virtual juce::Image* getImage() { return nullptr; }
    virtual int getInsetAmount() { return 6; }

    //==================================================================================================================
    void moveOnTop();
    /** Takes the button away that removes a row, and gives that row's neighbours their places again. */
    void resetRemoval();

    void buttonClicked (juce::Button*) override;
    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void visibilityChanged() override;

protected:
    int orderIndex;

private:
    enum class Drag
    {
        undecided,
        off,
        upDown
    };

    int removalWidth();
    void decideDrag (const juce::MouseEvent&);
    void moveUpDown (const juce::MouseEvent&);
    void moveOff (const juce::MouseEvent&);
    void mouseMoveOrder();
    void moveBack();

    Drag drag = Drag::undecided;
    Rack_Press press;
    juce::Point<int> mouseDownPosition; ///< on the screen
    juce::Point<int> startPosition;     ///< the row's
    /** By their top edge at the press. */
    std::map<int, juce::Component::SafePointer<juce::Component>> reorderables;
    int reorderLimit = 0;

    /** At most one is shown in the whole program. */
    static juce::Component::SafePointer<Rack_TextButton> deleteButton;
};
