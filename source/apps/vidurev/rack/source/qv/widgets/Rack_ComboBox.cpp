#include "widgets/Rack_ComboBox.h"

#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"

namespace
{
constexpr int arrowMargin = 7, textMargin = 4;
constexpr float leastSqueeze = 0.7f; ///< of texts that are too wide

const juce::Image* getArrow (const Rack_ButtonInfo* record, float opacity)
{
    return record != nullptr && record->imgOverlay.isNotEmpty()
               ? Rack_Images::GetNamedImage (record->imgOverlay, opacity)
               : nullptr;
}

int getScale (const Rack_ButtonInfo& record) { return record.background.retna ? 2 : 1; }
} // namespace

Rack_ComboBox::Rack_ComboBox() : JSrvr_Object (this) { setWantsKeyboardFocus (false); }

void Rack_ComboBox::PaintArrowIcon (juce::Graphics& g, const Rack_ButtonInfo* record, int width, int height,
                                    float opacity)
{
    const auto* image = getArrow (record, opacity);
    if (image == nullptr)
        return;

    const int w = image->getWidth() / getScale (*record), h = image->getHeight() / getScale (*record);
    Rack_Images::DrawImage (g, *image, width - w - arrowMargin, height - h - 8, w, h, 0, 0, image->getWidth(),
                            image->getHeight());
}

juce::Rectangle<int> Rack_ComboBox::FindTextArea (juce::Rectangle<int> field, int arrowRoom,
                                                  const juce::Font& font, const juce::String& text)
{
    return font.getStringWidth (text) <= field.getWidth() - 2 * arrowRoom
               ? field
               : field.withTrimmedLeft (textMargin).withTrimmedRight (arrowRoom + 1);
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

    auto text = getSelectedId() != 0 ? getText() : getTextWhenNothingSelected();
    const auto font = record->font.GetFont();
    const auto* arrow = getArrow (record, opacity);
    const int arrowRoom = arrow != nullptr ? arrow->getWidth() / getScale (*record) + arrowMargin : 0;
    const auto area = FindTextArea (getLocalBounds(), arrowRoom, font, text);
    if (font.getStringWidth (text) * leastSqueeze > (float) area.getWidth())
        text = text.upToFirstOccurrenceOf (" (", false, false); // the list has the rest
    g.setFont (font);
    g.setColour (record->font.colorOn.withMultipliedAlpha (isEnabled() ? 1.0f : 0.5f));
    GetRackLookAndFeel()->drawText (g, text, area.getX(), area.getY(), area.getWidth(), area.getHeight(),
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
