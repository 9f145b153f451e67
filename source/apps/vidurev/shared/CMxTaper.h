#pragma once

#include <map>
#include <vector>

/** The smallest and largest values a taper has seen. */
struct TaperRange
{
    float minX = 0, maxX = 0, minY = 0, maxY = 0;

    void Include (float x, float y, bool isFirst);
};

/** Maps one scale onto another by straight lines between points, clamped at both ends. */
class CMxTaper
{
public:
    /** A value entered before keeps its partner. */
    void Add (float x, float y);

    float Get (float x) const;
    float GetInverse (float y) const;
    float Reverse (float y) const { return GetInverse (y); }

    /** The point at that place in ascending x order; false, and nothing written, when there is none. */
    bool GetEntryAt (int index, float& x, float& y) const;
    int Size() const { return static_cast<int> (forward.size()); }
    const TaperRange& GetRange() const { return range; }
    void Clear();

    /** Fills the standard tapers; call it before using one. Slot 0 of each stays empty. */
    static void InitializeStandardTapers();

    static std::vector<CMxTaper> sFaderTapers; ///< 1 to 4 end at 0, 6, 12 and 18 dB; 3 is the main fader's
    static std::vector<CMxTaper> sMeterTapers;

private:
    std::map<float, float> forward, inverse;
    TaperRange range;
};
