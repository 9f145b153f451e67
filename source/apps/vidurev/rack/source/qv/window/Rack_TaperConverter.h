#pragma once

/** From a control's position, 0 to 1, to the real value, dB for instance, and back. This one changes nothing. */
class Rack_TaperConverter
{
public:
    virtual ~Rack_TaperConverter() = default;

    virtual float GetTaperedValue (float real) const { return real; }
    virtual float GetRealValue (float tapered) const { return tapered; }
};

/** Faders and sends, up to +12 dB, as the mixer has them. */
class Rack_FaderTaperConverter : public Rack_TaperConverter
{
public:
    float GetTaperedValue (float dB) const override;
    float GetRealValue (float position) const override;

    /** Where the wheel takes a position: half a decibel a notch at 0 dB, as far everywhere from -20 dB up, and four times as
        far below. As many notches back lead to the same place. */
    static float turn (float position, float notches);
};

/** The input faders of units of the type "Tarnwell". */
class Rack_VeskInputFaderTaperConverter : public Rack_TaperConverter
{
public:
    float GetTaperedValue (float dB) const override;
    float GetRealValue (float position) const override;
};

/** Preamps: 10 to 65 dB in as many steps as the unit has. */
class Rack_PreampGainTaperConverter : public Rack_TaperConverter
{
public:
    explicit Rack_PreampGainTaperConverter (int numSteps) : steps (numSteps) {}

    float GetTaperedValue (float dB) const override;
    float GetRealValue (float position) const override;

private:
    const int steps;
};
