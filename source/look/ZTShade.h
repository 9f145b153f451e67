#pragma once

#include "ZTToolkit.h"

/** Dims a part of a window. Whatever is painted below it, the meters too, stays below it. */
class ZTShade : public juce::Component
{
public:
    /** Over all of the parent, or its upper part, whatever size that has. The mouse goes through it. */
    explicit ZTShade (juce::Component& parent, int height = 0);
    ~ZTShade() override;

    /** Parts that stay bright, and can be used. */
    void leaveOut (const std::vector<juce::Component*>& parts) { bright.assign (parts.begin(), parts.end()); }

    /** For those who show windows of other programs: no paint of ours lies over them. */
    struct Listener
    {
        virtual ~Listener() = default;
        virtual void shadesChanged() = 0;
    };
    static void addListener (Listener*);
    static void removeListener (Listener*);
    static bool liesOver (const juce::Component&);

    void paint (juce::Graphics&) override;
    bool hitTest (int x, int y) override;
    void parentSizeChanged() override;

    /** A property of windows that lie in one of another program, which stays bright round them. */
    static constexpr const char* staysBright = "staysBright";

    /** While one of these is there, all windows are dimmed but the dialog, or the newest one of several. */
    class OfOthers
    {
    public:
        explicit OfOthers (juce::Component& dialog);
        ~OfOthers();

    private:
        juce::Component& dialog;

        JUCE_DECLARE_NON_COPYABLE (OfOthers)
    };

private:
    juce::RectangleList<int> getBrightAreas() const;

    const int height;
    std::vector<SafePointer<juce::Component>> bright;
};
