#pragma once

class MxClnt_Client;
class MxClnt_Mixer;
class MxClnt_Paths;
class MxClnt_Snapshots;

/** Where the objects of the mixer's data model find one another. All four may be asked for while they are still
    being made: the application holds them as members. */
class MxClnt_Application
{
public:
    virtual ~MxClnt_Application() = default;

    virtual MxClnt_Mixer* GetMixer() = 0;
    virtual MxClnt_Client* GetMixerClient() = 0;
    virtual MxClnt_Paths* GetMixerPaths() = 0;
    virtual MxClnt_Snapshots* GetMixerSnapshots() = 0;
};

class MxClnt_ApplicationRef
{
public:
    explicit MxClnt_ApplicationRef (MxClnt_Application& app) : mixerApplication (app) {}
    virtual ~MxClnt_ApplicationRef() = default;

    MxClnt_Mixer* GetMixer() const { return mixerApplication.GetMixer(); }
    MxClnt_Client* GetMixerClient() const { return mixerApplication.GetMixerClient(); }
    MxClnt_Paths* GetMixerPaths() const { return mixerApplication.GetMixerPaths(); }
    MxClnt_Snapshots* GetMixerSnapshots() const { return mixerApplication.GetMixerSnapshots(); }

protected:
    MxClnt_Application& mixerApplication;
};
