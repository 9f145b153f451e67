#pragma once

#include "client/MxClnt_Types.h"
#include "widgets/Rack_MouseGesture.h"
#include "window/FollowerRounds.h"
#include "window/Rack_TaperConverter.h"
#include "window/StGesture.h"

#include <map>

/** What a value belongs to, which says how positions become dB. */
enum ETaperKind : int
{
    kTaperInputFader = 1,
    kTaperFader = 2,
    kTaperSend = 3,
    kTaperPreampGain = 4,
    kTaperPan = 5
};

/** The keys that all controls of channels share, as they are held when a gesture starts: one sets the default, another
    does the same to all channels, and those keep their distance in dB unless shift is held too.

    A distance lasts: levels that were pushed to an end of their scale with others come back with them. A closed channel has
    none. It stays closed when an open one moves, and leaves open ones where they are. One that somebody else moves during
    the gesture goes on from there. */
class Rack_DoToAllHelper : public Rack_MouseGesture
{
public:
    explicit Rack_DoToAllHelper (Rack_Window&);
    ~Rack_DoToAllHelper() override;

    /** What the keys held now would mean. */
    int GetFlags();

    bool IsDoToAll() const;
    bool DoToAllMaintainsOffset() const;
    /** Also true while the console's operation is "set to default". */
    bool IsSetToDefault() const;
    /** The same, and then forgets these flags. */
    bool IsSetToDefault (unsigned flagsToClear);

    /** The touched channel's position, at the start of a gesture that keeps offsets; then one call for each other
        channel. */
    void SetInitialValueForDoToAll (int channel, float value, int kind, EChannelArea = kAreaInput);
    void CalculateDoToAllOffset (int channel, float value, int kind);
    /** How to read a channel's position later, when somebody else may have moved it. */
    void SetValueReader (std::function<float (int channel)> reader) { readValue = std::move (reader); }
    /** Where another channel goes when the touched one goes to leaderValue. */
    float GetDoToAllValueWithOffset (int channel, float leaderValue) const;

    /** Moves other channels to where they go when the touched one goes to leaderValue. The last move of a gesture is
        made before its end; of the others, as many as the mixer can follow. */
    void MoveFollowers (const std::vector<int>& channels, float leaderValue,
                        std::function<void (int channel, float value)> move);

    const Rack_TaperConverter* GetTaperConverter (int channel, int kind);
    /** The number of the device type of an input's unit; -1 for one that has none. */
    int GetDeviceType (int channel);

    void StartMouseGesture() override;
    void EndMouseGesture() override;
    void MouseWheelGesture (bool restart) override;
    /** Undo or redo has moved the control under the hand, and perhaps the other channels. */
    virtual void GoOnFromHere() { offsets.clear(); }

private:
    struct OffsetInfo
    {
        float offset;
        const Rack_TaperConverter* converter;
        float start;
        std::optional<float> place; ///< where this gesture has moved it
    };

    void reset();
    bool hasBeenTaken (int channel, const OffsetInfo&) const;
    void startFrom (float position, OffsetInfo&) const;
    float getOffset (int channel, float value, const Rack_TaperConverter&) const;
    float getPosition (const OffsetInfo&, float leaderValue) const;
    void moveFollower (int channel, OffsetInfo&, float leaderValue, float level,
                       const std::function<void (int, float)>& move);

    Rack_Window& helpedWindow;
    int flags = 0;
    int leader = -1, balance = 0;
    EChannelArea area = kAreaInput;
    bool areLevels = false; ///< whose lower end is silence
    bool areGains = false;  ///< of preamps
    float initialValue = 0.0f;
    float leaderLevel = 0.0f; ///< after the last move
    const Rack_TaperConverter* initialConverter;
    std::map<int, OffsetInfo> offsets;
    std::function<float (int)> readValue;
    FollowerRounds rounds;

    std::unique_ptr<StGesture> gesture;
    bool isEnding = false;
};
