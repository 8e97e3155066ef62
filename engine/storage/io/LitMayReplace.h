#pragma once

#include <functional>

/// Asks a person something while others may save the document: what they do meanwhile is there
/// afterwards. Returns what the question does.
using LitAskMeanwhile = std::function<bool(const std::function<bool()>& ask)>;

/// Asked once by a save that has written everything, right before it replaces the document's files.
/// Others who save the document wait for the answer, so no person is asked but as above. False
/// leaves the files as they were, and the user knows why.
using LitMayReplace = std::function<bool(const LitAskMeanwhile& askMeanwhile)>;
