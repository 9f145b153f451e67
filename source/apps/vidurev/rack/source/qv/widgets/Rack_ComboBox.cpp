#include "widgets/Rack_ComboBox.h"

#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"

Rack_ComboBox::Rack_ComboBox() : JSrvr_Object (this) { setWantsKeyboardFocus (false); }

void Rack_ComboBox::PaintArrowIcon (juce::Graphics& g, const Rack_ButtonInfo* record, int width, int height,
                                    float opacity)
{
    const auto* image = record != nullptr && record->imgOverlay.isNotEmpty()
                            ? Rack_Images::GetNamedImage (record->imgOverlay, opacity)
                            : nullptr;
    if (image == nullptr)
        return;

    const int scale = record->background.retna ? 2 : 1, w = image->getWidth() / scale,
              h = image->getHeight() / scale;
    Rack_Images::DrawImage (g, *image, width - w - 7, height - h - 8, w, h, 0, 0, image->getWidth(),
                            image->getHeight());
}

void Rack_ComboBox::SetButtonInfoID (const juce::String& id)
{
    infoId = id;
    repaint();
}

void Rack_ComboBox::paint (juce::Graphics& g)
{
    const auto* record = Rack_LookAndFeelMgr::Get()->GetButtonInfo (infoId);
    if (record == nullptr)
        return;

    const float opacity = isEnabled() ? 1.0f : record->disabledOpacity;
    if (auto* image = Rack_Images::GetNamedImage (record->imgOn, opacity))
        Rack_Painter::Get().Draw9SliceImage (g, Rack_Images::GetPaintedName (record->imgOn, opacity), *image,
                                             0, 2, getWidth(), getHeight() - 4, record->background.retna);

    const auto text = getSelectedId() != 0 ? getText() : getTextWhenNothingSelected();
    g.setFont (record->font.GetFont());
    g.setColour (record->font.colorOn.withMultipliedAlpha (isEnabled() ? 1.0f : 0.5f));
    // In the middle as long as the arrow leaves it free.
    constexpr int arrowWidth = 18;
    const bool isLong = g.getCurrentFont().getStringWidth (text) > getWidth() - 2 * arrowWidth;
    const auto area =
        isLong ? getLocalBounds().withTrimmedLeft (4).withTrimmedRight (arrowWidth) : getLocalBounds();
    GetRackLookAndFeel()->drawText (g, text, area.getX(), 0, area.getWidth(), getHeight(),
                                    juce::Justification::centred, 1);

    PaintArrowIcon (g, record, getWidth(), getHeight(), opacity);
    if (isEnabled() && (pressed || isPopupActive()))
        record->background.PaintOutline (g, getLocalBounds());
}

void Rack_ComboBox::resized()
{
    juce::ComboBox::resized();
    // The box paints its text itself.
    for (auto* child : getChildren())
        child->setVisible (false);
}

void Rack_ComboBox::enablementChanged()
{
    juce::ComboBox::enablementChanged();
    repaint();
}

void Rack_ComboBox::mouseDown (const juce::MouseEvent& e)
{
    pressed = true;
    repaint();
    juce::ComboBox::mouseDown (e);
}

void Rack_ComboBox::mouseUp (const juce::MouseEvent& e)
{
    pressed = false;
    repaint();
    juce::ComboBox::mouseUp (e);
}

//======================================================================================================================
void Rack_ComboBox::getObjectProperties (juce::Component* component, std::vector<ZTSrv_Property>& properties)
{
    JSrvr_Object::getObjectProperties (component, properties);
    properties.push_back (cJSrvrState);
}

int Rack_ComboBox::setObjectValue (juce::Component* component, ZTSrv_Property property,
                                   const Ntwk_SetCommand& command, int flags)
{
    if (property != cJSrvrState)
        return JSrvr_Object::setObjectValue (component, property, command, flags);

    int id = 0;
    if (! command.GetIntValue (id))
        return cJSrvrWrongType;
    if (indexOfItemId (id) < 0)
        return cJSrvrNoSuchItem;

    setSelectedId (id, juce::sendNotificationAsync);
    return 0;
}

bool Rack_ComboBox::getIntValue (juce::Component* component, ZTSrv_Property property, int& value)
{
    if (property != cJSrvrState)
        return JSrvr_Object::getIntValue (component, property, value);

    value = getSelectedId();
    return true;
}

void Rack_ComboBox::getPropertyInfo (juce::Component* component, ZTSrv_Property property,
                                     juce::var& information)
{
    if (property != cJSrvrState)
    {
        JSrvr_Object::getPropertyInfo (component, property, information);
        return;
    }

    juce::Array<juce::var> values;
    for (int i = 0; i < getNumItems(); ++i)
        if (getItemText (i).isNotEmpty())
        {
            auto* value = new juce::DynamicObject;
            value->setProperty ("value", getItemId (i));
            value->setProperty ("string", getItemText (i));
            values.add (value);
        }

    auto* object = new juce::DynamicObject;
    object->setProperty ("values", values);
    information = object;
}
