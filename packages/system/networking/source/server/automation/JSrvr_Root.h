#pragma once

#include "server/automation/JSrvr_Command.h"
#include "server/automation/JSrvr_Object.h"

/** The top of the automation tree: its children are the top-level windows, and it has the commands. */
class JSrvr_Root : public JSrvr_Object, private juce::DeletedAtShutdown
{
public:
    /** The process's one root, made when it is first asked for; the maps are those of its commands from then
        on. */
    static JSrvr_Root& get (ZTSrv_Maps& maps);
    static void forgetMaps (ZTSrv_Maps& maps);

    juce::Component* getComponent() { return mComponent.get(); }

    /** The first command of a name stays. */
    void insertCommand (std::unique_ptr<JSrvr_Command> command);

    void getObjectProperties (juce::Component* component, std::vector<ZTSrv_Property>& properties) override;
    int setObjectValue (juce::Component* component, ZTSrv_Property property, const Ntwk_SetCommand& command,
                        int flags) override;
    bool getIntValue (juce::Component* component, ZTSrv_Property property, int& value) override;
    bool getBoolValue (juce::Component* component, ZTSrv_Property property, bool& value) override;
    bool getStringValue (juce::Component* component, ZTSrv_Property property, juce::String& value) override;
    int getNumChildComponents (juce::Component* component) override;
    juce::Component* getChildComponent (juce::Component* component, int index) override;
    void getObjectCommandVar (juce::var& information) override;
    int execute (const juce::String& name, const juce::var& input, juce::var& output) override;

private:
    explicit JSrvr_Root (std::unique_ptr<juce::Component> component);
    ~JSrvr_Root() override;

    void setMaps (ZTSrv_Maps* maps);

    static JSrvr_Root* sRootObject;

    const std::unique_ptr<juce::Component> mComponent; ///< never shown
    ZTSrv_Maps* mMaps = nullptr;
    std::map<juce::String, std::unique_ptr<JSrvr_Command>> mCommands;
};
