#pragma once

#include "window/Rack_ViewState.h"

#include "ZTToolkit.h"

#include <memory>
#include <vector>

/** What the hand does before a picture is taken. */
struct Deed
{
    enum Kind
    {
        click,
        popupClick, ///< with the right button
        point,      ///< only moves there
        press,      ///< a key, as the toolkit describes it
        type,       ///< a text
        mixer,      ///< another client's request
        card,       ///< a command for the virtual card
        question,   ///< one with a warning, a field, or a bar
        unitHere,   ///< the console takes the first unit for present, which the virtual card can't be
        wait        ///< as many milliseconds as the index says
    };

    Kind kind;
    const char* what;                 ///< the part's text, ID or class; or the key or text
    int index = 0;                    ///< which of those that can be seen, from 0
    juce::Point<int> place{ -1, -1 }; ///< inside the part, else its middle
};

/** One picture of the console. */
struct Picture
{
    const char* name;
    EPage page;
    int display;           ///< which of the page's views
    juce::Point<int> size; ///< of the window; 0, 0 is the smallest that it can have
    std::vector<Deed> deeds;
};

/** One picture of another program. */
struct OtherPicture
{
    const char* name;
    std::shared_ptr<void> (*open)(); ///< shows it as long as the answer lives
};

/** With these options the program is a recording program that shows a plug-in, or the meter with a page of its control panel,
    until it is ended. */
constexpr const char *plugInOption = "--plug-in", *meterOption = "--meter";
int showPlugIn (const juce::String& file);
int showMeter (int page);

extern const std::vector<Picture> consolePictures;

/** Those that are also taken on screens with larger windows. */
extern const std::vector<juce::String> scaledPictures;
extern const std::vector<OtherPicture> otherPictures, picturesWithoutUnit;
