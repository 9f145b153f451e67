#pragma once

/** What a window can show and do. The numbers are stored with the windows. */

enum EPage : int
{
    kPageNone = -1, ///< for questions: whatever the page
    kPageVidurev = 0,
    kPageChannel = 1,
    kPagePlugIn = 2,
    kPageSnapshots = 4,
    kPageSettings = 5,
    kPageControlRoom = 6,
    kPageLast = 7
};

/** The views of the console page. */
enum EVidurevDisplay : int
{
    kVidurevDisplayOverview = 0,
    kVidurevDisplayInputs = 1,
    kVidurevDisplayInserts = 2,
    kVidurevDisplaySends = 3,
    kVidurevDisplayDelayGroups = 4
};

/** What of a channel is shown. */
enum EChannelDisplay : int
{
    kChannelDisplayInsert = 0,
    kChannelDisplayEmptyInsert = 1,
    kChannelDisplayInsertPresets = 2,
    kChannelDisplayStrip = 3,
    kChannelDisplayStripPresets = 4,
    kChannelDisplayChannel = 5
};

enum ESettingsDisplay : int
{
    kSettingsHardware = 0,
    kSettingsPlugIns = 1,
    kSettingsDisplay = 2,
    kSettingsMIDI = 3,
    kSettingsNetwork = 4,
    kSettingsIOMatrix = 5,
    kSettingsDebug = 6,
    kSettingsLog = 7,
    kSettingsTest = 8
};

/** Left to the views that use them. */
enum EGainsDisplay : int;
enum EInfoDisplay : int;

/** What a click on a control does in place of its usual work. */
enum EVidurevOperation : int
{
    kVidurevOperationNone = 0,
    kVidurevOperationPower = 1,
    kVidurevOperationRemove = 2,
    kVidurevOperationMove = 3,
    kVidurevOperationCopy = 4,
    kVidurevOperationPaste = 5,
    kVidurevOperationIsolate = 6,
    kVidurevOperationDefault = 7,
    kVidurevOperationShowHideInputs = 8
};

/** Which windows float above the others. */
enum EAlwaysOnTop : int
{
    kAlwaysOnTopNone = 1,
    kAlwaysOnTopPlugIns = 2
};
