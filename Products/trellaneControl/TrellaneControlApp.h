#pragma once

/// What the engine must know before the first player of the control: which program runs, in which
/// version, and what the user prefers.
class CtrellaneControlApp {
public:
    /// Once, on the thread of the players, with an application object.
    static void InitInstance();
};
