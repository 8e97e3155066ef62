#pragma once

#include <functional>

class CLitPreferences;

/// Changes the program's preferences for the page or window of a host. They hold while the program
/// runs, and aren't the user's: when preferences are saved, only what the user has changed since
/// is.
void LitSetForHost(const std::function<void(CLitPreferences&)>& change);
