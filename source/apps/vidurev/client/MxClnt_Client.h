#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_Types.h"
#include "client/ZTClnt_Client.h"

class MxClnt_TreeReading;

/** The console's connection to a mixer, at first to the one in its own program.

    After each connection, and whenever the mixer is ready again, it reads the tree of objects, has everybody follow
    their paths anew, and asks for the lists of choices. Until the last answer is there, nobody hears of the changes;
    then everybody does at once. When units have only changed places, what is known of their inputs goes along with them:
    that is nearly all there is to know.
*/
class MxClnt_Client : public ZTClnt_Client
{
public:
    using String = juce::String;

    MxClnt_Client (ZTClnt_Application&, MxClnt_Application&);
    ~MxClnt_Client() override;

    /** Connects to the mixer in this program, unless another has been chosen. */
    virtual void initialize();
    /** The mixer to begin with: this program's, or that of ZT_MIXER_SERVER=host:port. */
    Ntwk_ServerInfo GetLocalServerInfo() override;

    /** Called when the mixer has refused something, with the path and its reason. */
    std::function<void (const String& path, const String& text)> onRefusal;

    /** Has the mixer carry out one of its commands; what comes of it comes as changes. */
    void PostRootCommand (const char* command,
                          std::initializer_list<juce::NamedValueSet::NamedValue> arguments);

    /** Calls back once the mixer has worked through all that was sent before. Without a connection it is false, and
        nothing is called. */
    bool callWhenCaughtUp (std::function<void()>);

    //==================================================================================================================
    // Questions. The answers go to the data objects, and from there to the views. Nothing is asked for what a
    // channel or unit doesn't have, or without a connection.
    void GetMixerInfo();
    void RequestSnapshots();
    void RequestSessions();
    void RequestModifiedSessions();
    void GetClockSources();
    void GetSampleRates();
    void GetMIDIInputDevices();
    void GetRoutePresets();
    void GetCueBusCountValues();
    void GetUndoRedoEnable();
    void GetIORoutes (EChannelArea area);
    void GetDeviceIORoutes (int device, EChannelArea area);
    void GetInsertParameters (EChannelArea area, int channel, int insert);
    void GetFlexRouteValues (EChannelArea area, int channel);
    void GetAvailableFlexRoutes (EChannelArea area, int channel);
    void GetTOSLinkValues (int device);
    void GetTOSLinkOutputValues (int device);
    void GetAllTOSLinkValues();
    void GetFuncSwitchModeValues();
    void GetSurroundModeValues();
    /** A negative index asks for those of channel strips. */
    void GetPlugInPresets (int plugIn);
    void GetShortPlugInNames (int plugIn);
    void GetInputConfigurations();

    /** While paths are added anew: whether those of the inputs are still followed, and have their values. */
    bool areInputsStaying() const;
    /** Some values of inputs have been asked for anew: as long as they are on their way, not all is known. */
    void awaitInputs();

    void ServerInfoChanged() override;
    void connectionMade (Ntwk_Socket*) override;
    void connectionLost (Ntwk_Socket*) override;

protected:
    void onlineSocketChanged() override;
    void updatePathInt (const String& path, const juce::var& data, const juce::var& parameters) override;
    void handleUpdate (const Ntwk_UpdateCommand&, Ntwk_Socket*) override;
    void handleError (const Ntwk_Command&, Ntwk_Socket*) override;
    bool putsOff (const String& path, const juce::var& value) override;
    String getPathHere (const String& path) const override;
    bool staysFollowed (const String& path) const override;

private:
    void request (int cmdID, const String& path, const String& query = {});
    /** The path of the property by which a channel is routed; empty when it can't be. */
    String getFlexRoutePath (EChannelArea area, int channel) const;

    void MarkLastMixerInfo (int load);
    void EndLoadingMixerInfo (const juce::var& parameters);
    void endLoading();
    void MixerConneted();

    void handleAnswer (int cmdID, const juce::var& data, const juce::var& parameters);
    void ParseObjectHeirarchy (const juce::var& data, bool hasInputs);
    void takeState (int state);
    void ParseInputConfiguration (int input, const juce::var& properties);

    MxClnt_ApplicationRef appRef;
    const std::unique_ptr<MxClnt_TreeReading> reading;
    std::map<int, std::function<void()>> caughtUpCallbacks; ///< by the number of their question
    int lastCatchUp = 0;
};
