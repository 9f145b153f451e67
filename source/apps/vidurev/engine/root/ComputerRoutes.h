#pragma once

#include "vocabulary/CMxObject.h"

#include <map>
#include <set>

class CMxRoot;
struct SIOMapEntry;

/** Which channel of which unit stands behind each audio channel of the computer.

    The routes are the default ones, which follow the units, or those of the user: the saved I/O map. That names units
    that may be away. Their routes wait for them, or lead to whoever stands in for them.
*/
class ComputerRoutes
{
public:
    explicit ComputerRoutes (CMxRoot& r) : root (r) {}

    /** Brings the driver's routes up to date. While a program records, they wait. */
    void UpdateIORoutesObjects();
    /** Whether they have waited. It is said once. */
    bool HaveWaited() { return std::exchange (waitForRecording, false); }
    void UnitsHaveChanged();
    void OverridingAppHasChanged();
    void UpdateIORoutesActiveStates();

    bool AreDefault() const { return usingDefault; }
    void UseDefaultIORoutes (bool);
    /** The routes are the user's from now on, also while a program records. */
    void LeaveDefaultIORoutes();
    bool IsLeavingDefault() const { return isLeavingDefault; }

    /** Routes as the saved I/O map has them. */
    void PopulateSavedIORoutesMap (bool markRestored);
    /** The unit that the saved I/O map has for one that is there now: the one it stands in for, or itself. */
    std::uint64_t GetUnitForSavedIOMap (std::uint64_t id) const;
    /** For an engine that starts while a program records: the routes stay those that the driver has. */
    void TakeOverRoutes();

    /** Without the outputs of the disk channels, which only an overriding application has. */
    int GetCount (bool input);
    DMixer::Status SetCount (bool input, int count);
    int GetNumAvailableLLMOutputs(); ///< those of the disk channels

private:
    int GetNumAvailableIORoutes (bool input);
    int GetNumNonLLMOutputs();
    int UpdateNumIORoutesObjects (int count, bool input);

    DMixer::Status SetDefaultIORoutes();
    void SetDefaultInputRoutes();
    void SetDefaultOutputRoutes();
    void UpdateIncrementalDefaultOutputRoutes (int first, int count);
    void RememberRoutesMaster();
    void ReRouteMONandCUE (std::uint64_t newMasterId);

    void AddLLMRoutes (int count, int first);
    void PopulateLLMOutputRoutes (int first);
    void RemoveLLMRoutes();

    bool RestoreSavedRoutes (int direction);
    void AssignIOMapEntryToNewDeviceIfNeeded (SIOMapEntry&);
    void FindSavedUnits();
    std::set<std::uint64_t> GetOnlineUnits() const;

    CMxRoot& root;
    bool usingDefault = true;
    bool isLeavingDefault = false;
    bool hasFoundUnits = false;
    bool waitForRecording = false; ///< units have come or gone while a program recorded

    bool savedRoutesRestored = false;
    /** Unit of the saved I/O map to the one that stands for it. */
    std::map<std::uint64_t, std::uint64_t> replacementUnits;
    std::set<std::uint64_t> savedRouteUnits; ///< those that the saved I/O map names
    std::uint64_t savedRoutesMaster = 0;     ///< the one among them that has the monitors and cues
    std::set<std::uint64_t> routedUnits;     ///< those that were online when the routes were made
    std::uint64_t routesMasterId = 0;
};
