#pragma once

#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

/** The mouse and the keyboard of the display, whatever program has the windows. Each event has reached the window system
    when its call returns; on a desktop that shows the programs' display inside it, it reaches that one later. Start
    HiddenDisplay first, and then the desktop. */
class ScreenHand
{
public:
    struct Place
    {
        int x, y, width, height;
        std::string title = {}; ///< of a window
    };
    using Key = unsigned long; ///< a symbol of the window system

    ScreenHand();
    ~ScreenHand();
    ScreenHand (const ScreenHand&) = delete;
    ScreenHand& operator= (const ScreenHand&) = delete;

    void moveTo (int x, int y);
    bool isAt (int x, int y) const;
    std::pair<int, int> getCorner() const; ///< the last place at the lower right
    void press (unsigned button = 1);
    void release (unsigned button = 1);
    void click (int x, int y, unsigned button = 1);
    /** Notches away from the user; negative ones towards him. */
    void turnWheel (int notches);

    void hold (Key, bool isDown);
    /** Strikes the last one while the others are held. */
    void strike (std::initializer_list<Key>);

    /** The top-level windows, as far as the screen shows them, from the lowest to the one on top. */
    std::vector<Place> findWindows() const;
    /** Whether each question on the screen takes answers by now, whatever program asks it. Also true when there is none. */
    bool doQuestionsListen() const;
    /** All windows of the display, with those inside others. */
    int countWindows() const;
    /** What is on the screen there, a value for each pixel. */
    std::vector<unsigned> look (Place) const;

private:
    void sync() const;

    void* const display;
    void* const programs; ///< the display that has their windows
};
