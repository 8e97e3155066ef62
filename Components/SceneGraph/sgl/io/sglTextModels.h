#pragma once

#include <string>
#include <vector>

class sglNode;

/// Readers of the text formats of earlier tools, for sglReadModelFile. They return null for a file
/// that ends early or whose counts and indices don't fit.
/// @{
/// A list of other model files, as one group.
sglNode* sglLoadFile_cmb(const char* path, unsigned options);
/// The files that such lists name, but that are missing or damaged: of all lists that the thread
/// has read since it last asked. A list that ends early is one of them; an empty name stands for
/// the outermost.
std::vector<std::string> sglTakeMissedModels();
/// Polygons with one material.
sglNode* sglLoadFile_xan(const char* path, unsigned options);
/// Triangle strips with one material.
sglNode* sglLoadFile_scm(const char* path, unsigned options);
/// @}
