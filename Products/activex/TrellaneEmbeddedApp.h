#pragma once

#include "platform/ClassModule.h"

/// The library of the control: its classes, and what it needs from the process that loads it.
class CtrellaneEmbeddedApp {
public:
    /// Before the first object is made.
    static void InitInstance();

    static const platform::ClassModule& GetModule();

    static constexpr const char* s_controlId = "{410B702D-FCFC-46B7-A954-E876C84AE4C0}";
    static constexpr const char* s_generalPageId = "{21613A3E-5E2F-4C61-AE5E-80D07E8DA7F9}";
    static constexpr const char* s_layoutPageId = "{8077BC3B-E504-47A5-9774-385C5ED3EB7D}";

private:
    /// Deletes what documents have left in temporary folders.
    static void ExitInstance();
};
