#pragma once

#include "platform/ReaderInterface.h"

/// The reader's functions. Complete from the set-up on, but for the debug window.
struct CLitHostTables {
    const platform::pdf::Core* core = nullptr;
    const platform::pdf::AcroSupport* support = nullptr;
    const platform::pdf::Cos* cos = nullptr;
    const platform::pdf::PDModel* model = nullptr;
    const platform::pdf::AcroView* view = nullptr;
    const platform::pdf::PDSRead* content = nullptr;
    const platform::pdf::ASExtra* extra = nullptr;
    const platform::pdf::DebugWindow* debug = nullptr;

    /// False when the reader lacks a table that the plug-in needs.
    bool ImportHostTables(const platform::pdf::Core* readersCore);
    void ImportDebugWindow();
};

CLitHostTables& Host();

/// Writes the line to the reader's debug window, if it has one.
void Trace(const char* line);
