#include "meter/panel/ZTKSysInfoList.h"

#include "look/ZTKPictures.h"
#include "meter/panel/SysInfoCardPanel.h"
#include "meter/panel/ZTKPanelPainting.h"

namespace
{
constexpr int cardColumn = 1, cardWidth = 276, dspWidth = 48;
constexpr int listWidth = cardWidth + SysInfoRowData::dspsPerRow * dspWidth;
constexpr int leastRows = 8, unitHeight = 95;
} // namespace

void ZTKSysInfoListModel::Initialize()
{
    auto background = ZTKPictures::image ("listbg_tile_512x512_dark"),
         other = ZTKPictures::image ("listbg_tile_512x512_bright");
    const auto append = [&] (SysInfoRowData::Kind kind) -> SysInfoRowData&
    {
        rows.push_back (std::make_shared<SysInfoRowData>());
        rows.back()->kind = kind;
        rows.back()->background = background;
        return *rows.back();
    };

    rows.clear();
    const ZTK2InfoRef info;
    for (int unit = 0, end = info->NumUnits(); unit < end; ++unit)
    {
        constexpr int awayForAMoment = -2;
        if (info->DeviceType (unit) == awayForAMoment)
            continue;

        auto& row = append (SysInfoRowData::unitRow);
        row.unit = unit;
        row.cardType = info->CardType (unit);
        row.numDSPs = juce::jmin (info->NumDSPs (unit), SysInfoRowData::maxDSPs);
        if (row.continuesBelow())
            append (SysInfoRowData::continuation).numDSPs = row.numDSPs;
        std::swap (background, other);
    }
    while ((int) rows.size() < leastRows)
    {
        append (SysInfoRowData::filler);
        std::swap (background, other);
    }
    UpdateCardInfo();
}

int ZTKSysInfoListModel::getNumUsedRows() const
{
    return (int) std::count_if (rows.begin(), rows.end(),
                                [] (const auto& row) { return row->kind != SysInfoRowData::filler; });
}

void ZTKSysInfoListModel::UpdateCardInfo()
{
    const ZTK2InfoRef info;
    for (auto& row : rows)
    {
        if (row->kind != SysInfoRowData::unitRow)
            continue;

        char status[128] = {};
        const int unit = row->unit;
        info->GetShortStatus (unit, status);
        row->status = status;
        row->plugins = info->NumPluginsRunning (unit, false);
        row->enabled = info->Enabled (unit);
        for (int i = 0; i < row->numDSPs; ++i)
            row->dsps[(size_t) i] = { info->AllocatedDSPLoad (unit, i), info->MeasuredDSPLoad (unit, i),
                                      info->MemLoad (unit, i), info->ProgramMemLoad (unit, i),
                                      info->NumPluginsRunning (unit, i, false) };
    }
}

void ZTKSysInfoListModel::paintRowBackground (juce::Graphics& g, int row, int width, int height, bool)
{
    if (hasRow (row))
        ZTKPictures::tile (g, rows[(size_t) row]->background, { width, height });
}

void ZTKSysInfoListModel::paintCell (juce::Graphics& g, int rowNumber, int column, int width, int height,
                                     bool)
{
    const auto* look = ZTKLookAndFeel::getDefaultLookAndFeel();
    if (column == cardColumn || ! hasRow (rowNumber) || look == nullptr)
        return;

    const auto& row = *rows[(size_t) rowNumber];
    const bool continues = row.kind == SysInfoRowData::continuation;
    const int dsp = column - cardColumn - 1 + (continues ? SysInfoRowData::dspsPerRow : 0);
    if (row.kind == SysInfoRowData::filler || dsp >= row.numDSPs)
        return;

    const auto& figures = (continues ? *rows[(size_t) rowNumber - 1] : row).dsps[(size_t) dsp];
    const auto accent = look->findColour (ZTKLookAndFeel::accentColourId),
               usual = look->findColour (juce::ListBox::textColourId);
    const auto write = [&] (const juce::String& text, int y, juce::Colour colour)
    {
        g.setColour (colour);
        g.drawText (text, 0, y, width - 5, height, juce::Justification::topRight, false);
    };
    const auto percent = [] (float load) { return juce::String (load, 1) + "%"; };

    g.setFont (look->getBoldFont (0));
    write ("DSP " + juce::String (dsp + 1), 10, accent);
    g.setFont (look->getDefaultFont (0));
    if (juce::ModifierKeys::currentModifiers.isShiftDown())
        write (percent (figures.measuredLoad), 25, accent);
    else
        write (percent (figures.allocatedLoad), 25, usual);
    write (percent (figures.programLoad), 40, usual);
    write (percent (figures.memoryLoad), 55, usual);
    write (juce::String (figures.plugins), 70, usual);

    const int above = continues ? 2 : 0;
    const bool isTall = continues || row.continuesBelow();
    juce::LookAndFeel_V2::drawBevel (g, 0, -above, width, isTall ? height + 2 : height, 2,
                                     look->findColour (ZTKLookAndFeel::lightEdgeColourId),
                                     look->findColour (ZTKLookAndFeel::darkEdgeColourId), true, true);
}

juce::Component* ZTKSysInfoListModel::refreshComponentForCell (int row, int column, bool,
                                                               juce::Component* existing)
{
    const std::unique_ptr<juce::Component> unused (column != cardColumn || ! hasRow (row) ? existing
                                                                                          : nullptr);
    if (column != cardColumn || ! hasRow (row))
        return nullptr;

    const auto& data = rows[(size_t) row];
    if (auto* panel = dynamic_cast<SysInfoCardPanel*> (existing))
    {
        panel->Update (data);
        return panel;
    }
    return new SysInfoCardPanel (data);
}

//======================================================================================================================
ZTKSysInfoList::ZTKSysInfoList (const juce::String& name) : juce::TableListBox (name)
{
    using Header = juce::TableHeaderComponent;
    constexpr int flags =
        Header::visible | Header::draggable | Header::appearsOnColumnMenu | Header::sortable;
    constexpr int smallest = 30;
    getHeader().addColumn ("Device", cardColumn, cardWidth, smallest, -1, flags);
    for (int dsp = 1; dsp <= SysInfoRowData::dspsPerRow; ++dsp)
        getHeader().addColumn ("DSP" + juce::String (dsp), cardColumn + dsp, dspWidth, smallest, -1, flags);
    setHeaderHeight (0);
    setRowHeight (unitHeight);
    setColour (backgroundColourId, juce::Colours::transparentBlack);

    rows.Initialize();
    setModel (&rows);
    showBarIfNeeded();
    AddDeviceChangeListener (this);
}

ZTKSysInfoList::~ZTKSysInfoList()
{
    RemoveDeviceChangeListener (this);
    setModel (nullptr);
}

void ZTKSysInfoList::changeListenerCallback (juce::ChangeBroadcaster*)
{
    rows.Initialize();
    showBarIfNeeded();
    repaint();
}

void ZTKSysInfoList::resized()
{
    juce::TableListBox::resized();
    showBarIfNeeded();
}

void ZTKSysInfoList::showBarIfNeeded()
{
    const bool isNeeded = rows.getNumUsedRows() * unitHeight > getHeight();
    getViewport()->setScrollBarsShown (isNeeded, false);
    rows.ShowFillers (! isNeeded);
    updateContent();
}

void ZTKSysInfoList::UpdateCardInfo()
{
    rows.UpdateCardInfo();
    updateContent();
    repaint();
}

void ZTKSysInfoList::paintOverChildren (juce::Graphics& g)
{
    const auto black = juce::Colours::black;
    const int width = getViewport()->isVerticalScrollBarShown() ? listWidth : getWidth();
    g.setColour (black);
    g.drawRect (0, 0, width, getHeight());
    juce::LookAndFeel_V2::drawBevel (g, 0, 0, width, getHeight(), 5, black, black, true, true);
    juce::LookAndFeel_V2::drawBevel (g, 0, 0, width, getHeight(), 1, black.withAlpha (0.5f),
                                     juce::Colours::white.withAlpha (0.2f), true, true);
}
