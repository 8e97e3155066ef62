#include <cstdint>
#include <cstdlib>
#include <string_view>

class sglNode;

#ifdef _WIN32
#define EXPORT extern "C" __declspec(dllexport)
#else
#define EXPORT extern "C" __attribute__((visibility("default")))
#endif

// The formats "one", "two" and "u3d" of the plug-in tests. Writers succeed for paths in "good".

EXPORT bool writeModelONE(const char* path, sglNode*) {
    return std::string_view(path).starts_with("good");
}

EXPORT bool writeModelU3D(const char*, sglNode*) {
    static int calls = 0;
    return ++calls == 1;
}

EXPORT void* loadImageTWO(const char*, int* width, int* height, unsigned* format, unsigned* type,
                          std::uint32_t* byteCount) {
    *width = 2;
    *height = 1;
    *format = 0x1909; // GL_LUMINANCE
    *type = 0x1401;   // GL_UNSIGNED_BYTE
    *byteCount = 2;
    return std::calloc(2, 1);
}
