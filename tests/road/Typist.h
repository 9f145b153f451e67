#pragma once

#include "support/ScreenHand.h"

#include <functional>
#include <memory>

/** Somebody who names tracks in a recording program beside the mixer. Whatever happens there, each key is meant for him. It
    takes a window manager. */
class Typist
{
public:
    static constexpr const char* windowTitle = "Tracks";

    /** The program that he works in. */
    class Tracks
    {
    public:
        virtual ~Tracks() = default;

        /** Turns to it, and says whether it has the keyboard. */
        virtual bool takeKeyboard() = 0;
        virtual bool hasKeyboard() const = 0;
        virtual void stepBack() = 0;
        virtual std::string getText() const = 0;
        /** Whether a Return that is held is many of them in its text. */
        virtual bool doesReturnRepeat() const { return false; }
        /** Has a plug-in there tell him something; false where there is none. */
        virtual bool showMessage() { return false; }
    };

    /** The function is a die with that many sides. */
    explicit Typist (std::function<int (int)> roll);
    ~Typist();

    /** Takes the mouse away from it, which takes until the window manager has let all clicks through. A busy one holds them back,
        and they hit what is there by then. */
    bool leaveConsole();
    /** Turns to his program, as by its button in a task bar, and says whether it has the keyboard. */
    bool begin();
    /** Where a window floats, GNOME opens a program below it and without the keyboard. Then he changes to it with Alt Tab. */
    bool beginWithAltTab();
    /** Strikes a few keys or holds one, and says which. Now and then a plug-in in his program has a message for him. */
    std::string act();
    /** His program's window lies below those of the console then. */
    void stepBack();

    /** What has arrived of what he has typed since he began, where it isn't all. */
    std::string findLoss();

private:
    const std::function<int (int)> roll;
    const std::unique_ptr<Tracks> program;
    ScreenHand screen;
    std::string typed;
    size_t begun = 0; ///< how much had arrived before
};
