#pragma once

/// While one lives, other views and times of a document are applied for pictures that nobody sees:
/// hosts hear nothing of what changes. No events are handled meanwhile.
class LitUnseen {
public:
    LitUnseen();
    ~LitUnseen();
    LitUnseen(const LitUnseen&) = delete;
    LitUnseen& operator=(const LitUnseen&) = delete;

    static bool IsOn();
};
