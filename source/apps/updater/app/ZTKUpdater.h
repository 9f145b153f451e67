#pragma once

#include "app/ZTKUpdaterInstallManifest.h"

/** Installs and removes packages, and records what became of each. */
class ZTKUpdater
{
public:
    ZTKUpdater();

    /** Reads the install manifest. */
    juce::Result Initialize();

    juce::Result InstallPackage (const juce::String& path);
    juce::Result UninstallPackage (const juce::String& path);

    /** Removes every package that was ever installed. Goes on after a failure, which is the result then. */
    juce::Result Uninstall();

    /** From now on Uninstall() finds no packages. */
    void Stop() { isStopped = true; }

private:
    juce::Array<juce::File> ListDistPackages() const;

    ZTKUpdaterInstallManifest installManifest;
    bool isStopped = false;

    JUCE_DECLARE_NON_COPYABLE (ZTKUpdater)
};
