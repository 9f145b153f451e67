#pragma once

#include "engine/commands/CMxWholeChange.h"
#include "engine/model/CMxUndoableProperty.h"

#include <memory>

/** The computer-audio I/O map replaced as a whole: by a preset, an imported file or the default routes. Undoing
    it brings the routes themselves back, which may be in no preset. Made before the change. */
class CMxChangeIOMap : public CMxUndoableAction, public CMxWholeChange
{
public:
    CMxChangeIOMap();

    bool undo() override;
    bool redo() override;
    bool interruptsRecordings() const override { return true; }
    juce::StringArray GetPlaces() const override { return { "/inputroutes", "/outputroutes" }; }
    std::vector<std::unique_ptr<juce::UndoableAction>> RecordWhatStands() const override;

private:
    struct State
    {
        std::unique_ptr<juce::XmlElement> map;
        juce::String preset, presetForNextStart;
        bool usingDefault = true, presetDirty = false;
    };

    static State take();
    static void apply (const State&);

    const State before;
    std::vector<std::unique_ptr<CMxUndoableProperty>> halfWay; ///< routes that others were changing
    State after;                                               ///< known once the change is undone
};
