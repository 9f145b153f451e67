#include "look/ZTKLookAndFeel.h"

#include "look/ZTCompletedTypeface.h"
#include "look/ZTFrame.h"
#include "look/ZTKPictures.h"
#include "look/ZTKTypefaceCache.h"
#include "look/ZTPanel.h"
#include "paint/ZTTypefaces.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFolders.h"
#include "platform/ZTSafeName.h"

#include "ZTKLookAndFeelResources.h"

namespace
{
bool isInstalled (const juce::String& family)
{
    // The toolkit's own families, such as "<Sans-Serif>", stand for whatever is there.
    static const auto installed = juce::Font::findAllTypefaceNames();
    return family.startsWithChar ('<') || installed.contains (family, true);
}

void drawEdges (juce::Graphics& g, const juce::LookAndFeel& look, int width, int height)
{
    const auto right = static_cast<float> (width), bottom = static_cast<float> (height);
    g.setColour (look.findColour (ZTKLookAndFeel::lightEdgeColourId));
    g.drawLine (0, 0, 0, bottom - 2);
    g.setColour (look.findColour (ZTKLookAndFeel::darkEdgeColourId));
    g.drawLine (right - 1, 1, right - 3, bottom - 1);
    g.setColour (juce::Colours::black);
    g.drawLine (0, bottom - 1, right, bottom - 1);
}
} // namespace

ZTKLookAndFeel::ZTKLookAndFeel()
    : background (ZTKPictures::image ("controlpanel_bg_tile_512x512")),
      titleBar (ZTKPictures::image ("controlpanel_titlebar_center")),
      regular (ZTKPictures::typeface ("tradegothic")),
      bold (ZTKPictures::typeface ("trade_gothic_bold_no__2")),
      boldCondensed (ZTKPictures::typeface ("trade_gothic_bold_condensed_no__20"))
{
    addCustomTypefaces();
    setColours();
    for (int i = juce::MouseCursor::NormalCursor; i < juce::MouseCursor::NumStandardCursorTypes; ++i)
        cursors.emplace_back (static_cast<juce::MouseCursor::StandardCursorType> (i));
}

ZTKLookAndFeel::~ZTKLookAndFeel() = default;

ZTKLookAndFeel* ZTKLookAndFeel::getDefaultLookAndFeel()
{
    return dynamic_cast<ZTKLookAndFeel*> (&juce::LookAndFeel::getDefaultLookAndFeel());
}

void ZTKLookAndFeel::install()
{
    juce::LookAndFeel::setDefaultLookAndFeel (this);
    juce::Font::setFallbackFontName (juce::Font::getDefaultSansSerifFontName());
    juce::Font::setFallbackFontStyle ("regular");
    juce::Typeface::clearTypefaceCache();
    juce::Typeface::setTypefaceCacheSize (32);
    ZTPanel::install();
}

void ZTKLookAndFeel::setColours()
{
    const juce::Colour accent (0xff1bbedf), white (0xffffffff), black (0xff000000), well (35, 31, 32);
    const std::pair<int, juce::Colour> colours[] = {
        { accentColourId, accent },
        { lightEdgeColourId, juce::Colour (0x1affffff) },
        { darkEdgeColourId, juce::Colour (0x40000000) },
        { textColourId, white },
        { litTextColourId, black },
        { warningColourId, juce::Colours::red },
        { juce::Label::textColourId, white },
        { juce::ListBox::textColourId, white },
        { juce::TextButton::textColourOffId, white },
        { juce::TextButton::textColourOnId, white },
        { juce::ToggleButton::textColourId, white },
        { juce::PopupMenu::textColourId, white },
        { juce::CaretComponent::caretColourId, white },
        { juce::AlertWindow::textColourId, white },
        { juce::PopupMenu::highlightedTextColourId, accent },
        { juce::ComboBox::textColourId, accent },
        { juce::TextEditor::textColourId, white },
        { juce::TextEditor::backgroundColourId, well },
        { juce::TextEditor::highlightColourId, accent },
        { juce::ProgressBar::foregroundColourId, accent },
        { juce::PopupMenu::highlightedBackgroundColourId, accent.withAlpha (0.2f) },
        { juce::PopupMenu::backgroundColourId, juce::Colour (0xff444444) },
        { juce::TextEditor::focusedOutlineColourId, juce::Colours::transparentBlack },
        { juce::TextEditor::highlightedTextColourId, black },
        { juce::AlertWindow::outlineColourId, black },
        { juce::AlertWindow::backgroundColourId, juce::Colour (42, 42, 42) },
        { juce::ListBox::backgroundColourId, well },
        { juce::FileChooserDialogBox::titleTextColourId, white },
        { juce::FileBrowserComponent::currentPathBoxTextColourId, white },
        { juce::FileBrowserComponent::currentPathBoxArrowColourId, white },
        { juce::FileBrowserComponent::currentPathBoxBackgroundColourId, well },
        { juce::FileBrowserComponent::filenameBoxTextColourId, white },
        { juce::FileBrowserComponent::filenameBoxBackgroundColourId, well },
        { juce::DirectoryContentsDisplayComponent::textColourId, white },
        { juce::DirectoryContentsDisplayComponent::highlightedTextColourId, white },
        { juce::DirectoryContentsDisplayComponent::highlightColourId, juce::Colour (0, 120, 193) },
    };
    for (const auto& [id, colour] : colours)
        setColour (id, colour);
}

//======================================================================================================================
juce::String ZTKLookAndFeel::makeTypefaceKey (const juce::String& family, const juce::String& style)
{
    return family.toLowerCase() + "/" + style.toLowerCase();
}

void ZTKLookAndFeel::addCustomTypefaces()
{
    const auto folder = ZTFolders::installedSupport() + "/Fonts";
    const auto index = ZTSafeParser::parseJson (juce::File (folder + "/index.json").loadFileAsString());
    if (! index.isArray())
        return;

    std::map<juce::String, ZTTypefaceFile> files;
    for (const auto& element : *index.getArray())
    {
        const auto file = element["file"], name = element["name"], style = element["style"];
        if (! file.isString() || ! name.isString())
            continue;

        const auto path = ZTSafeName::resolve (folder, file.toString().toStdString());
        const auto read = path.empty() ? ZTTypefaceFile() : ZTTypefaceFile::read (juce::File (path));
        if (read.typeface != nullptr)
            files[makeTypefaceKey (name.toString(), style.isString() ? style.toString() : "regular")] = read;
    }

    // Names of files and sessions may be in any language.
    const auto eastAsian = files[makeTypefaceKey (ZTTypefaces::eastAsianFamily, "regular")];
    for (const auto& [key, file] : files)
        if (file.typeface != nullptr)
            customTypefaces[key] = new ZTCompletedTypeface (file, eastAsian);

    // It has no Latin letters and no figures, so ours comes first where it is asked for, too.
    for (const char* style : { "regular", "italic", "bold", "bold italic" })
        if (const auto ours = customTypefaces.find (makeTypefaceKey (ZTTypefaces::mainFamily, style));
            ours != customTypefaces.end())
            customTypefaces[makeTypefaceKey (ZTTypefaces::eastAsianFamily, style)] = ours->second;
}

juce::Typeface::Ptr ZTKLookAndFeel::getTypefaceForFont (const juce::Font& font)
{
    const auto custom =
        customTypefaces.find (makeTypefaceKey (font.getTypefaceName(), font.getTypefaceStyle()));
    if (custom != customTypefaces.end())
        return custom->second;

    if (isInstalled (font.getTypefaceName()))
        return juce::LookAndFeel::getTypefaceForFont (font);

    // For a family that it doesn't know, the toolkit would make one up whose letters sit too low.
    auto usual = font;
    usual.setTypefaceName (juce::Font::getDefaultSansSerifFontName());
    return getTypefaceForFont (usual);
}

juce::Font ZTKLookAndFeel::getBoldFont (float) const { return juce::Font (bold).withHeight (15.0f); }
juce::Font ZTKLookAndFeel::getDefaultFont (float) const { return juce::Font (regular).withHeight (14.0f); }
juce::Font ZTKLookAndFeel::getDefaultListFont (float) const
{
    return juce::Font (regular).withHeight (12.8f);
}
juce::Font ZTKLookAndFeel::getLogoFont (float) const { return juce::Font (boldCondensed).withHeight (15.0f); }

juce::Font ZTKLookAndFeel::getStaticLabelFont() const
{
    int size = 0;
    const auto* data = ZTKLookAndFeelResources::getNamedResource ("trade_gothic_bold_condensed_no__20", size);
    return ZTKTypefaceCache::getFont (data, size);
}

juce::Font ZTKLookAndFeel::getPopupMenuFont() { return getLogoFont (0).withHeight (20.0f); }
juce::Font ZTKLookAndFeel::getComboBoxFont (juce::ComboBox&) { return getDefaultFont (0); }
juce::Font ZTKLookAndFeel::getLabelFont (juce::Label&) { return { "Arial", 14.0f, juce::Font::plain }; }

juce::Font ZTKLookAndFeel::getMenuBarFont (juce::MenuBarComponent& bar, int, const juce::String&)
{
    return getPopupMenuFont().withHeight (0.8f * static_cast<float> (bar.getHeight()));
}

void ZTKLookAndFeel::setTextButtonFont (const juce::Font& font) { textButtonFont = font; }
juce::Image ZTKLookAndFeel::getBackgroundBrush() const { return background; }

//======================================================================================================================
void ZTKLookAndFeel::drawPopupMenuBackground (juce::Graphics& g, int width, int height)
{
    ZTKPictures::tile (g, background, { width, height });
    ZTFrame::paint (g, { width, height });
}

void ZTKLookAndFeel::preparePopupMenuWindow (juce::Component& menu) { ZTFrame::cutCorners (menu); }

/** The toolkit writes the keys up to the menu's edge. */
void ZTKLookAndFeel::drawPopupMenuItem (juce::Graphics& g, const juce::Rectangle<int>& area, bool isSeparator,
                                        bool isActive, bool isHighlighted, bool isTicked, bool hasSubMenu,
                                        const juce::String& text, const juce::String& shortcut,
                                        const juce::Drawable* icon, const juce::Colour* textColour)
{
    const auto keys = shortcut.isEmpty() ? shortcut : shortcut + "   ";
    juce::LookAndFeel_V3::drawPopupMenuItem (g, area, isSeparator, isActive, isHighlighted, isTicked,
                                             hasSubMenu, text, keys, icon, textColour);
}

void ZTKLookAndFeel::drawMenuBarBackground (juce::Graphics& g, int width, int height, bool,
                                            juce::MenuBarComponent& bar)
{
    if (bar.isEnabled())
        drawPopupMenuBackground (g, width, height);
    else
        g.fillAll (findColour (juce::PopupMenu::backgroundColourId));
}

//======================================================================================================================
void ZTKLookAndFeel::drawDocumentWindowTitleBar (juce::DocumentWindow& window, juce::Graphics& g, int width,
                                                 int height, int titleSpaceX, int titleSpaceWidth,
                                                 const juce::Image*, bool drawTitleTextOnLeft)
{
    ZTKPictures::tile (g, titleBar, { width, height });
    drawEdges (g, *this, width, height);

    const auto font = getBoldFont (0);
    const int textWidth = juce::jmin (titleSpaceWidth, font.getStringWidth (window.getName()));
    const int x = drawTitleTextOnLeft ? titleSpaceX : juce::jmax (titleSpaceX, (width - textWidth) / 2);
    g.setFont (font);
    g.setColour (findColour (juce::Label::textColourId));
    g.drawText (window.getName(), juce::jmin (x, titleSpaceX + titleSpaceWidth - textWidth), 0, textWidth,
                height, juce::Justification::centredLeft, true);
}

void ZTKLookAndFeel::drawMeterWindowTitleBar (juce::DocumentWindow&, juce::Graphics& g, int width, int height,
                                              int, int, const juce::Image*, bool)
{
    ZTKPictures::tile (g, ZTKPictures::image ("meterwindow_titlebar_center"), { width, height });
    drawEdges (g, *this, width, height);
}

juce::Button* ZTKLookAndFeel::createDocumentWindowButton (int buttonType)
{
    static constexpr std::pair<int, const char*> pictures[] = {
        { juce::DocumentWindow::minimiseButton, "titlebar_pms_minimize_passive" },
        { juce::DocumentWindow::maximiseButton, "titlebar_pms_maximize_passive" },
        { juce::DocumentWindow::closeButton, "titlebar_pms_close_passive" },
        { meterMenuButton, "meterwindow_menu" },
        { meterCloseButton, "meterwindow_close" },
        { meterMinimiseButton, "meterwindow_minimize" },
    };

    auto* button = new juce::ImageButton ("TitleButton");
    for (const auto& [type, name] : pictures)
        if (buttonType == type)
            button->setImages (true, false, true, ZTKPictures::image (name, ZTKPictures::normal), 1.0f, {},
                               ZTKPictures::image (name, ZTKPictures::hover), 1.0f, {},
                               ZTKPictures::image (name, ZTKPictures::clicked), 1.0f, {});
    return button;
}

void ZTKLookAndFeel::positionDocumentWindowButtons (juce::DocumentWindow&, int titleBarX, int,
                                                    int titleBarWidth, int titleBarHeight,
                                                    juce::Button* minimise, juce::Button* maximise,
                                                    juce::Button* close, bool onLeft)
{
    constexpr int size = 18;
    const int step = onLeft ? 22 : -22;
    int x = onLeft ? titleBarX + 4 : titleBarX + titleBarWidth - 20;

    for (auto* button : { close, onLeft ? minimise : maximise, onLeft ? maximise : minimise })
    {
        if (button == nullptr)
            continue;

        button->setBounds (x, (titleBarHeight - size) / 2, size, size);
        x += step;
    }
}

//======================================================================================================================
void ZTKLookAndFeel::drawTooltip (juce::Graphics& g, const juce::String& text, int width, int height)
{
    g.fillAll (findColour (juce::TooltipWindow::backgroundColourId));
    g.setColour (findColour (juce::TooltipWindow::outlineColourId));
    g.drawRect (0, 0, width, height);

    juce::AttributedString words;
    words.setJustification (juce::Justification::centred);
    words.append (text, juce::Font ("Arial", 15.0f, juce::Font::plain),
                  findColour (juce::TooltipWindow::textColourId));

    juce::TextLayout layout;
    layout.createLayoutWithBalancedLineLengths (words, 400.0f);
    layout.draw (g, { static_cast<float> (width), static_cast<float> (height) });
}
