// A computer that several people use: what one of them has prepared is no other's business, and no administrator's.

#include "shared/AppCommand.h"
#include "support/BinFolder.h"
#include "ZTToolkit.h"

#include <gtest/gtest.h>

namespace
{
/** Each test is a script that runs as root of a computer of its own, see `own-machine`. It prints what is wrong, or nothing. */
struct OtherUsers : testing::Test
{
    void SetUp() override
    {
        if (::geteuid() != 0)
            GTEST_SKIP() << "only root has other users";
    }

    static std::string isWrong (const std::string& script)
    {
        const auto build = std::filesystem::path (BinFolder()).parent_path().string();
        juce::ChildProcess machine;
        machine.start (juce::StringArray{ ZT_INSTALLED_TESTS "/own-machine", juce::String (build), ZT_SOURCES,
                                          juce::String (script) });
        const auto said = machine.readAllProcessOutput();
        machine.waitForProcessToFinish (1000);
        return said.toStdString() + (machine.getExitCode() != 0 ? "The script has failed.\n" : "");
    }
};

/** Stand-ins for driver and mixer, which wait. Anna's tools note who runs them, and whether the administrator's terminal is there. */
const std::string standIns = R"sh(
install -D "$sources/source/installer/system/running-programs" "$running"
mkdir -p /usr/local/bin /home/anna/bin
cp /usr/bin/sleep /usr/local/bin/zt-mixer-engine
cp /usr/bin/sleep /usr/local/bin/ztk2-system
for tool in bash cat env grep sed setsid sh systemctl systemd-run; do
    printf '#!/bin/dash\nid -u >> /home/anna/runs\n(: < /dev/tty) 2>/dev/null && echo "has a terminal" >> /home/anna/runs\nexec /usr/bin/%s "$@"\n' \
        "$tool" > "/home/anna/bin/$tool"
done
chmod 755 /home/anna/bin/*
: > /home/anna/runs
chown -R anna /home/anna
tell_who_ran() { sort -u /home/anna/runs | grep -vx "$(id -u anna)" | sed 's/^/A tool of a user runs as, or: /'; }
)sh";
} // namespace

/** The administrator's script, called from his terminal, meets processes that pretend to be something else. */
TEST_F (OtherUsers, GetNoMoreThanTheyHaveFromAnUpdate)
{
    EXPECT_EQ (isWrong (standIns + R"sh(
sleep 1000 & administrators=$!

# Started by her, these belong to root, as passwd does. The second looks like a mixer that becomes one while the script works.
install -m 4755 /usr/bin/sleep /usr/local/bin/masked
as anna masked 1000 &
chmod 4755 /usr/local/bin/zt-mixer-engine
as anna zt-mixer-engine 1000 &
sleep 0.3
chmod 755 /usr/local/bin/zt-mixer-engine

masked=$(pgrep masked)
for process in "$administrators" "$masked"; do
    folder=$(printf '/home/anna/%s\n/proc/%s /usr/local/bin' "$process" "$process")
    as anna mkdir -p "$folder"
    as anna cp /usr/bin/sleep "$folder/zt-mixer-engine"
    as anna "$folder/zt-mixer-engine" 1000 &
done
as anna zt-mixer-engine 1000 &
sleep 0.3

script -qec "$running restart" /dev/null
sleep 0.5
[ -s /home/anna/runs ] || echo "Anna's own mixer isn't started again."
tell_who_ran
script -qec "$running stop" /dev/null
for process in "$administrators" "$masked"; do kill -0 "$process" || echo "Somebody else's process was ended."; done
)sh"),
               "");
}

TEST_F (OtherUsers, HoldUpNoRemoval)
{
    EXPECT_EQ (isWrong (standIns + R"sh(
for i in 1 2 3 4 5 6 7 8 9 10; do as anna zt-mixer-engine 1000 & done
as berta zt-mixer-engine 1000 &
sleep 0.5
pkill -STOP -u anna zt-mixer
SECONDS=0
"$running" stop
[ $SECONDS -lt 15 ] || echo "It took $SECONDS seconds."
! pgrep zt-mixer || echo "These still run."
)sh"),
               "");
}

/** The mixer's own user may end it through its port; to all others that is just an address of this computer. */
TEST_F (OtherUsers, CantEndAMixerThroughItsPort)
{
    constexpr auto quit = AppCommand::Make (AppCommand::kConsoleShell, AppCommand::kMixerEngine,
                                            juce::StandardApplicationCommandIDs::quit);
    EXPECT_EQ (isWrong ("quit=" + std::to_string (quit) + R"sh(
cmake --install "$build" --prefix /usr/local > /dev/null
as anna zt-mixer-engine -silent > /home/anna/log 2>&1 &
try_to_end() { as "$1" bash -c "exec 3<>/dev/tcp/127.0.0.1/4710; printf 'set /AppCommand $quit\0' >&3; read -rd '' -t 5 <&3" 2>/dev/null; }
soon try_to_end berta || echo "The mixer doesn't answer."
sleep 2
pgrep -u anna zt-mixer > /dev/null || echo "Another user has ended it."
try_to_end anna || true
soon eval "! pgrep zt-mixer > /dev/null" || echo "Its own user couldn't end it."
)sh"),
               "");
}

TEST_F (OtherUsers, RecordOnThroughAnUpdate)
{
    EXPECT_EQ (isWrong (R"sh(
cmake --install "$build" --prefix /usr/local > /dev/null
cp "$build/bin/test-sound-probe" /usr/local/bin
for user in anna berta; do as "$user" ztk2-system --card corvane > /home/$user/log 2>&1 & done
soon as berta test-sound-probe corvane > /dev/null || echo "There is nothing to record."
as berta test-sound-probe corvane 6 > /home/take 2>&1 &
sleep 2
drivers=$(pgrep ztk2-system)
"$running" restart | grep -q "next login" || echo "It doesn't say when the new version starts."
[ "$(pgrep ztk2-system)" = "$drivers" ] || echo "Somebody's driver was started again."
soon grep -x "264600 frames" /home/take > /dev/null || cat /home/take
)sh"),
               "");
}

/** Whatever becomes of the folder that somebody has installed into. */
TEST_F (OtherUsers, KeepTheirSound)
{
    EXPECT_EQ (isWrong (R"sh(
cp "$build/bin/test-sound-probe" /usr/local/bin
before=$(find /etc /usr /var/lib | sort)
has_sound() { as berta test-sound-probe null > /dev/null && test-sound-probe null > /dev/null || echo "No sound $1."; }
has_sound "before"
mkdir -p /etc/alsa/conf.d
ln -s /root/old/share/alsa/alsa.conf.d/60-corvane.conf /etc/alsa/conf.d # as it was left once

umask 077
cmake --install "$build" --prefix /root/private > /dev/null
has_sound "beside a private installation"
mv /root/private /root/elsewhere
has_sound "when its folder has gone"
mv /root/elsewhere /root/private
cmake -DMANIFEST="$build/install_manifest.txt" -P "$sources/source/installer/system/Uninstall.cmake" > /dev/null
has_sound "afterwards"
rmdir /etc/alsa/conf.d /etc/alsa
diff <(echo "$before") <(find /etc /usr /var/lib | sort)
[ ! -e /root/private ] || find /root/private
)sh"),
               "");
}

/** The handbook's lines for the desktop's sound, on a day on which the driver doesn't run. */
TEST_F (OtherUsers, HaveADesktopWithSoundWithoutTheDriver)
{
    if (! std::filesystem::exists ("/usr/bin/pipewire"))
        GTEST_SKIP() << "no PipeWire here";
    EXPECT_EQ (isWrong (R"sh(
settings=/home/anna/.config/pipewire/pipewire.conf.d
as anna mkdir -p "$settings"
sed -n '/^    context.objects/,/^    \]/p' "$sources/docs/handbook.md" > "$settings/corvane.conf"
[ -s "$settings/corvane.conf" ] || echo "The handbook has no such lines."
as anna pipewire > /home/anna/log 2>&1 &
sleep 3
pgrep pipewire > /dev/null || cat /home/anna/log
)sh"),
               "");
}
