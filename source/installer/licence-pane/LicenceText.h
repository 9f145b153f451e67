#pragma once

#include "ZTToolkit.h"

/** A document to be read, on the screen or on paper. */
struct LicenceText
{
    struct Run
    {
        juce::String text;
        bool isBold = false, isItalic = false;
        float points = 12;
    };

    enum class Place
    {
        left,
        centre,
        right
    };

    struct Paragraph
    {
        std::vector<Run> runs;
        Place place = Place::left;
        float indent = 0, spaceAfter = 0; ///< in points
    };

    std::vector<Paragraph> paragraphs;

    /** Reads a text in rich text format, or a folder that holds one, or plain text. */
    static LicenceText read (const juce::File& document);

    static LicenceText fromRichText (const std::string& source);

    /** Lines that were only broken to be short are joined again. */
    static LicenceText fromPlainText (const juce::String& source);
};
