/*
 * Follows firmware from the words in an image's header, through the choice of a unit, to the
 * LoadFirmware call on a recording driver. Most tests add units with an old version, write images
 * into the firmware folder and run the program without a window. They then count the loads or
 * compare unit and size, and since a header has 32 bytes, the size tells which image was taken.
 * The last test holds a load open to see what the program does meanwhile.
 */
#include "interface/ZTK2Models.h"
#include "meter/FirmwareFile.h"
#include "meter/MeterDriver.h"
#include "meter/ZTKMeterApp.h"
#include "support/ToolkitLoop.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <sys/stat.h>

namespace
{
constexpr juce::uint32 cards = 0x54554246, interfaces = 0x54554247, boxes = 0x54554248;

TEST (Firmware, HardwareWordsNameAProduct)
{
    // Two layouts occur: here the product is the top byte without its highest bit, 0x94 giving
    // 0x14 = 20, while 0xB0000040 below has it in the top four bits, 0xB = 11.
    EXPECT_EQ (FirmwareImage::ProductOf (0x94000020), 20);
    EXPECT_EQ (FirmwareImage::ProductOf (0xA6000021), 38);
    EXPECT_EQ (FirmwareImage::ProductOf (0xB0000040), 11);
}

TEST (Firmware, ImagesKnowTheirUnits)
{
    constexpr int any = FirmwareImage::anyCompatibleDevice, intoC16 = FirmwareImage::convertVeskIntoC16,
                  intoVesk = FirmwareImage::convertC16IntoVesk;
    // Products and card types are separate numberings, and card types aren't the ZTK2DeviceType
    // values either: product 9 fits card type 7 here, while the Corvane that takes it below is
    // device type 5. An image without a product fits units of the cards and boxes families, but
    // none of the interfaces. With a conversion switch, product 11 goes to 16 and no longer to 13.
    const struct
    {
        juce::uint32 family;
        int product, mode;
        std::vector<int> units, converted;
    } cases[] = {
        { cards, -1, 0, { 1, 2, 3, 4, 5 }, {} },
        { cards, 3, 0, { 4, 5 }, {} },
        { cards, 9, 0, {}, {} },
        { boxes, -1, 0, { 12, 17, 18 }, {} },
        { boxes, 36, 0, { 37 }, {} },
        { interfaces, -1, 0, {}, {} },
        { interfaces, 9, 0, { 7 }, {} },
        { interfaces, 30, 0, { 31, 32 }, {} },
        { interfaces, 18, 0, { 20 }, {} },
        { interfaces, 36, 0, {}, {} },
        { interfaces, 36, any, {}, { 19, 20, 21, 22, 23, 24, 33, 34, 35, 36, 37, 38, 39, 40, 41, 42 } },
        { interfaces, 41, any, { 43 }, {} },
        { interfaces, 11, 0, { 13 }, {} },
        { interfaces, 11, intoC16, {}, { 16 } },
        { interfaces, 11, intoVesk, {}, {} },
        { interfaces, 11, any | intoVesk, {}, { 13, 16 } },
        { interfaces, 14, 0, { 16 }, {} },
        { interfaces, 14, intoC16, {}, {} },
        { interfaces, 14, intoC16 | intoVesk, {}, { 13 } },
    };
    for (const auto& c : cases)
    {
        const auto image = FirmwareImage::Read (FirmwareFile{ c.product, 1, c.family }.write ("Image.bin"));
        std::vector<int> units, converted;
        // Tries each card type in rising order, so the expected lists must be sorted. A type lands
        // in one list at most.
        for (int cardType = 0; cardType <= 45; ++cardType)
            if (const auto use = image->UseFor (cardType, c.mode); use.applies)
                (use.isConversion ? converted : units).push_back (cardType);
        EXPECT_EQ (units, c.units) << c.product << " in mode " << c.mode;
        EXPECT_EQ (converted, c.converted) << c.product << " in mode " << c.mode;
    }
}

//======================================================================================================================
/** The program without a window, as on a command line, and what it says. */
struct FirmwareRoad : testing::Test
{
    // Images left by an earlier test would be found by "-fw", so each test starts without the
    // folder.
    FirmwareRoad() { FirmwareFile::folder().deleteRecursively(); }

    /** Answers the text that was printed. */
    std::string run (const juce::StringArray& arguments)
    {
        // The job is shared with the program and kept here, so that its exit code can be read
        // after the work is done.
        const auto job = std::make_shared<MeterJob> (arguments);
        testing::internal::CaptureStdout();
        app.CarryOut (job);
        exitCode = job->getExitCode();
        return testing::internal::GetCapturedStdout();
    }

    size_t numLoads() const { return driver.CallsTo ("LoadFirmware").size(); }

    // The driver is declared before the program, so it is there first and goes last.
    MeterDriver driver;
    ZTKMeterApp app;
    int exitCode = 0;
};

constexpr ZTK2DeviceType corvane = 5, corvaneOnFireWire = 3, kestrix = 19;

TEST_F (FirmwareRoad, AKestrixWantsToBePulledOutAfterwards)
{
    // Version 1 is below the 2 that a FirmwareFile has by default, so an update is due.
    driver.AddUnit (1, kestrix, 2).info.firmwareVersion = 0x01000000;
    FirmwareFile{ 30 }.write ("Kestrix.bin");
    FirmwareFile{ 9 }.write ("Corvane.bin");
    const auto said = run ({ "-q", "-fw" });
    EXPECT_EQ (
        said,
        "DisplayMessage: Power Off Kestrix, To complete the firmware update, disconnect Kestrix from your "
        "computer for several seconds. After reconnecting, Kestrix will be ready for use.");
    // The call names the unit by its place, 0, and the size, 32 + 100 = 132. The Corvane image
    // beside it must not be sent.
    EXPECT_EQ (driver.CallsTo ("LoadFirmware"),
               (std::vector<RecordingDriver::Call>{ { "LoadFirmware", { 0, 132 } } }));

    EXPECT_EQ (run ({ "-fw" }), "") << "the unit has it already";
    EXPECT_EQ (numLoads(), 1u);
}

TEST_F (FirmwareRoad, WithoutAnAnswerNothingIsLoadedAndNobodyIsAskedAgain)
{
    driver.AddUnit (1, corvane, 4).info.firmwareVersion = 0x01000000;
    const auto file = FirmwareFile{}.write ("Corvane.bin");
    // Without "-q" the user would have to agree, and here nobody can. That is remembered as a
    // refusal, which holds for the next "-fw" but not for a file given by name.
    run ({ "-fw" });
    EXPECT_EQ (numLoads(), 0u);
    run ({ "-q", "-fw" });
    EXPECT_EQ (numLoads(), 0u) << "it counts as declined";
    run ({ "-q", file.getFullPathName() });
    EXPECT_EQ (numLoads(), 1u) << "but a chosen image is meant to be loaded";
}

TEST_F (FirmwareRoad, ASwitchHoldsForItsOwnCommandLineAlone)
{
    driver.AddUnit (1, kZTK2C16, 4).info.firmwareVersion = 0x01000000;
    // There are no images yet, so this run can load nothing. It only leaves switches behind, if
    // they should outlive it.
    run ({ "-q", "-convert_c16_into_vesk", "-apply_to_any_compatible_device", "-n" });
    FirmwareFile{ 14 }.write ("Vesk.bin");
    FirmwareFile{ 11 }.write ("C16.bin");
    // An empty job stands for a later check. Had "-q" been kept, one of the two images would now
    // be loaded without a question.
    app.CheckFirmwareVersion ({}, false);
    EXPECT_EQ (numLoads(), 0u) << "nobody has been asked";
}

TEST_F (FirmwareRoad, AUnitGetsOneImageAtATimeAndRatherThatOfItsOwnModel)
{
    driver.AddUnit (1, kZTK2Talvik4, 6).info.firmwareVersion = 0x01000000;
    // The image of the other model has the highest version, 4, and must still lose. Of the two for
    // the unit's own model the newer wins, known by its size: 32 + 300 = 332.
    FirmwareFile{ 32, 0x04000000 }.write ("a r6.bin");
    FirmwareFile{ 33, 0x02000000, interfaces, 200 }.write ("b r8.bin");
    FirmwareFile{ 33, 0x03000000, interfaces, 300 }.write ("c r8.bin");
    run ({ "-q", "-apply_to_any_compatible_device", "-fw" });
    EXPECT_EQ (driver.CallsTo ("LoadFirmware"),
               (std::vector<RecordingDriver::Call>{ { "LoadFirmware", { 0, 332 } } }));
}

TEST_F (FirmwareRoad, UnitsOnFireWireHaveImagesOfTheirOwn)
{
    driver.AddUnit (1, corvane, 4).info.firmwareVersion = 0x01000000;
    driver.AddUnit (2, corvaneOnFireWire, 4).info.firmwareVersion = 0x01000000;
    // Both images here are for product 9, so it is the file name that sets the FireWire one apart.
    // The first run may load only unit 0.
    const auto other = FirmwareFile{}.write ("Corvane.bin");
    run ({ "-q", "-fw" });
    FirmwareFile{ 9, 0x03000000 }.write ("Corvane Firewire.bin");
    // With only the FireWire image left, unit 0 gets nothing more, though version 3 is newer than
    // what it has.
    other.deleteFile();
    run ({ "-q", "-fw" });
    EXPECT_EQ (driver.CallsTo ("LoadFirmware"),
               (std::vector<RecordingDriver::Call>{ { "LoadFirmware", { 0, 132 } },
                                                    { "LoadFirmware", { 1, 132 } } }));
}

TEST_F (FirmwareRoad, AUnitGoesBackToFireWireOnCommandAndIsNeverCutOffFromIt)
{
    driver.AddUnit (1, corvane, 4).info.firmwareVersion = 0x03000000;
    const auto other = FirmwareFile{}.write ("Corvane.bin").getFullPathName();
    FirmwareFile{}.write ("Corvane Firewire.bin");
    const MeterJob quiet ({ "-q" });
    // The second argument asks for the way back to FireWire, which loads version 2 over version 3.
    EXPECT_EQ (app.CheckFirmwareVersion (quiet, true), kZTK2OK);
    EXPECT_EQ (numLoads(), 1u) << "though it is older";

    FirmwareFile::folder().getChildFile ("Corvane Firewire.bin").deleteFile();
    testing::internal::CaptureStdout();
    app.CheckFirmwareVersion (quiet, true);
    EXPECT_NE (testing::internal::GetCapturedStdout().find ("There is no FireWire firmware"),
               std::string::npos);

    // The unit now runs on FireWire, and the plain image would take that from it, so it is refused
    // even when chosen by name.
    driver.units[0].info.type = corvaneOnFireWire;
    EXPECT_TRUE (app.HandleFile (quiet, other).failed());
    EXPECT_EQ (numLoads(), 1u);
}

TEST_F (FirmwareRoad, OlderFirmwareIsLoadedWhenItIsOfAnotherMajorVersion)
{
    // The top byte is the major version. From 2.5 the image 2.4 is just older and is left alone,
    // but 1.4 is of another major version and is loaded.
    driver.AddUnit (1, corvane, 4).info.firmwareVersion = 0x02050000;
    FirmwareFile{ 9, 0x02040000 }.write ("Corvane.bin");
    run ({ "-q", "-fw" });
    EXPECT_EQ (numLoads(), 0u);
    FirmwareFile{ 9, 0x01040000 }.write ("Corvane.bin");
    run ({ "-q", "-fw" });
    EXPECT_EQ (numLoads(), 1u);
}

TEST_F (FirmwareRoad, BadImagesNeverReachAUnit)
{
    driver.AddUnit (1, corvane, 4);
    const auto file = FirmwareFile{}.write ("Corvane.bin");
    // The cases run in order on one file and build on each other: the host's session is cleared by
    // the next case, and the file must be deleted before a pipe can take its name.
    const struct
    {
        const char* what;
        std::function<void()> prepare;
        const char* message;
    } cases[] = {
        { "it ends with its header",
          [&] {
              FirmwareFile{ 9, 1, interfaces, 0 }.writeTo (file);
          },
          "(Error -130)" },
        { "it is for no unit that is here", [&] { FirmwareFile{ 30 }.writeTo (file); }, "(Error -68)" },
        { "it is something else", [&] { file.replaceWithText ("MZ, a program"); },
          "Could not load file, unknown type" },
        { "a host uses the DSPs",
          [&]
          {
              FirmwareFile{}.writeTo (file);
              driver.sessions = { kZTK2SessionHost };
          },
          "(Error -68)" },
        { "no unit takes that much",
          [&]
          {
              driver.sessions = {};
              FirmwareFile{}.writeTo (file);
              // Makes the file 40 GiB long without writing that much. LoadFirmware takes a 32-bit
              // size, and this one would be cut to 0.
              std::filesystem::resize_file (file.getFullPathName().toStdString(), 40ull << 30);
          },
          "(Error -130)" },
        { "it isn't there", [&] { file.deleteFile(); }, "(Error -130)" },
        { "it is a pipe", [&] { ::mkfifo (file.getFullPathName().toRawUTF8(), 0600); }, "(Error -130)" },
    };
    for (const auto& c : cases)
    {
        c.prepare();
        testing::internal::CaptureStdout();
        EXPECT_TRUE (app.HandleFile ({}, file.getFullPathName()).failed()) << c.what;
        EXPECT_NE (testing::internal::GetCapturedStdout().find (c.message), std::string::npos) << c.what;
    }
    EXPECT_EQ (numLoads(), 0u);
}

/** Writes for as long as the test wants. */
struct SlowDriver : MeterDriver
{
    // Holds the load open until the test allows its end, and then reports a failed write. The call
    // is recorded only at the end.
    ZTK2Status LoadFirmware (uint32_t unit, void* data, uint32_t size) override
    {
        isWriting = true;
        while (! mayEnd)
            juce::Thread::sleep (1);
        RecordingDriver::LoadFirmware (unit, data, size);
        return kZTK2ErrFlashWrite;
    }
    // Atomic, because the load and the test's callback run on different threads.
    std::atomic<bool> isWriting{ false }, mayEnd{ false };
};

TEST (FirmwareLoad, NothingComesBetweenAUnitAndItsFirmware)
{
    SlowDriver driver;
    driver.AddUnit (1, corvane, 4);
    const auto file = FirmwareFile{}.write ("Corvane.bin").getFullPathName();
    ZTKMeterApp app;

    // While it is written, the same is asked for again, and the program is to end.
    int whileWriting = 0;
    // Queued before the load begins. It runs because HandleFile keeps handling messages while it
    // waits for the driver.
    juce::MessageManager::callAsync (
        [&]
        {
            while (! driver.isWriting)
                juce::Thread::sleep (1);
            // The second request must come back with an error at once, as waiting here would block
            // the thread that has to allow the end.
            whileWriting = app.CheckFirmwareVersion ({}, false);
            // Quitting during a load is only noted: no stop message may be sent until the driver
            // is done.
            app.systemRequestedQuit();
            EXPECT_FALSE (juce::MessageManager::getInstance()->hasStopMessageBeenSent());
            driver.mayEnd = true;
        });
    testing::internal::CaptureStdout();
    EXPECT_TRUE (app.HandleFile (MeterJob ({ "-q" }), file).failed());
    EXPECT_NE (testing::internal::GetCapturedStdout().find ("(Error -67)"), std::string::npos);
    EXPECT_EQ (whileWriting, kZTK2ErrInvalidFirmware);
    EXPECT_EQ (driver.CallsTo ("LoadFirmware").size(), 1u);
    // The load failed, but the quit that was put off is still carried out afterwards.
    EXPECT_TRUE (juce::MessageManager::getInstance()->hasStopMessageBeenSent());
}
} // namespace
