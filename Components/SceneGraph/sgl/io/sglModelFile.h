#pragma once

#include "sgl/nodes/sglNode.h"

#include <string>

/// What a plug-in exports to read a format: a new node that the caller takes, or null. The path is
/// UTF-8, the options are passed through.
using sglModelReader = sglNode* (*)(const char* path, unsigned options);
using sglModelWriter = bool (*)(const char* path, sglNode* node);

/// Reads a file with the reader of its extension, which a plug-in may bring; null on failure.
sglRef<sglNode> sglReadModelFile(const std::string& path, unsigned options = 0);
bool sglWriteModelFile(const std::string& path, sglNode* node);

/// Replace the function of an extension; null removes it.
void sglRegisterModelReader(const std::string& extension, sglModelReader reader);
void sglRegisterModelWriter(const std::string& extension, sglModelWriter writer);
/// Null when nobody registered one.
sglModelReader sglFindModelReader(const std::string& extension);
sglModelWriter sglFindModelWriter(const std::string& extension);

/// Hears why a model file couldn't be read or written, for the user; null at start.
extern void (*sglErrorReportCallback)(const std::string& text, int level);
