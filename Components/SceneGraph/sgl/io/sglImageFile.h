#pragma once

#include "sgl/texture/sglImage.h"

#include <string>

/// Reads a file by its extension: SGI ("bw", "int", "inta", "rgb", "rgba", "sgi"), "bmp", "tga",
/// "jpg", "jpeg" and what plug-ins add. A broken file gives no picture.
sglImage sglReadImageFile(const std::string& path);

/// Writes a file by its extension: SGI, "jpg", "jpeg", "jpe" and what plug-ins add.
bool sglWriteImageFile(const std::string& path, const void* pixels, unsigned width, unsigned height,
                       GLenum format, GLenum type, int options = 0);

/// What a plug-in exports to read a format. Answers a block from malloc that the caller frees, or
/// null. The path is UTF-8.
using sglImageReader = void* (*)(const char* path, int* width, int* height, GLenum* format,
                                 GLenum* type, std::uint32_t* byteCount);
/// What a plug-in exports to write a format; the pixels stay the caller's.
using sglImageWriter = bool (*)(const char* path, const void* pixels, unsigned width,
                                unsigned height, GLenum format, GLenum type, int options);

/// Replace the function of an extension, written without its dot; null removes it. From any thread.
void sglRegisterImageReader(const std::string& extension, sglImageReader reader);
void sglRegisterImageWriter(const std::string& extension, sglImageWriter writer);

/// The function of an extension, from a plug-in when there is none yet; null when nobody has it.
sglImageReader sglFindImageReader(const std::string& extension);
sglImageWriter sglFindImageWriter(const std::string& extension);
