/*
 * Defines the function pointers that the renderer calls for OpenGL features beyond the basic
 * library, and looks up functions by name through the platform layer. All pointers start as null,
 * so code that runs before they are loaded, or on a driver without the feature, has to test them
 * first, as sglDepthSplit::isSupported does.
 */
#include "sgl/draw/sglEntryPoints.h"

#include "platform/GlContext.h"

namespace sgl {

// The type has the extension's name and the pointer the core function's. Both have the same
// signature.
PFNGLACTIVETEXTUREARBPROC glActiveTexture = nullptr;
PFNGLCLIENTACTIVETEXTUREARBPROC glClientActiveTexture = nullptr;
PFNGLMULTITEXCOORD4FVARBPROC glMultiTexCoord4fv = nullptr;
PFNGLCOMPRESSEDTEXIMAGE2DPROC glCompressedTexImage2D = nullptr;
PFNGLCOMPRESSEDTEXSUBIMAGE2DPROC glCompressedTexSubImage2D = nullptr;
PFNGLGETCOMPRESSEDTEXIMAGEPROC glGetCompressedTexImage = nullptr;
// Asking glGetQueryObjectuiv for GL_QUERY_RESULT waits until the driver has the count, so reading
// it right after glEndQuery can stall the drawing.
PFNGLGENQUERIESPROC glGenQueries = nullptr;
PFNGLDELETEQUERIESPROC glDeleteQueries = nullptr;
PFNGLBEGINQUERYPROC glBeginQuery = nullptr;
PFNGLENDQUERYPROC glEndQuery = nullptr;
PFNGLGETQUERYOBJECTUIVPROC glGetQueryObjectuiv = nullptr;
// The NV extension has its own functions for the whole life of a query. One that was begun with
// them is also ended and read with them.
PFNGLGENOCCLUSIONQUERIESNVPROC glGenOcclusionQueriesNV = nullptr;
PFNGLDELETEOCCLUSIONQUERIESNVPROC glDeleteOcclusionQueriesNV = nullptr;
PFNGLBEGINOCCLUSIONQUERYNVPROC glBeginOcclusionQueryNV = nullptr;
PFNGLENDOCCLUSIONQUERYNVPROC glEndOcclusionQueryNV = nullptr;
PFNGLGETOCCLUSIONQUERYUIVNVPROC glGetOcclusionQueryuivNV = nullptr;
PFNGLPOINTPARAMETERFPROC glPointParameterf = nullptr;
PFNGLPOINTPARAMETERFVPROC glPointParameterfv = nullptr;
PFNGLPNTRIANGLESIATIPROC glPNTrianglesiATI = nullptr;
PFNGLISRENDERBUFFEREXTPROC glIsRenderbufferEXT = nullptr;
PFNGLBINDRENDERBUFFEREXTPROC glBindRenderbufferEXT = nullptr;
PFNGLDELETERENDERBUFFERSEXTPROC glDeleteRenderbuffersEXT = nullptr;
PFNGLGENRENDERBUFFERSEXTPROC glGenRenderbuffersEXT = nullptr;
PFNGLRENDERBUFFERSTORAGEEXTPROC glRenderbufferStorageEXT = nullptr;
PFNGLGETRENDERBUFFERPARAMETERIVEXTPROC glGetRenderbufferParameterivEXT = nullptr;
PFNGLISFRAMEBUFFEREXTPROC glIsFramebufferEXT = nullptr;
PFNGLBINDFRAMEBUFFEREXTPROC glBindFramebufferEXT = nullptr;
PFNGLDELETEFRAMEBUFFERSEXTPROC glDeleteFramebuffersEXT = nullptr;
PFNGLGENFRAMEBUFFERSEXTPROC glGenFramebuffersEXT = nullptr;
PFNGLCHECKFRAMEBUFFERSTATUSEXTPROC glCheckFramebufferStatusEXT = nullptr;
PFNGLFRAMEBUFFERTEXTURE1DEXTPROC glFramebufferTexture1DEXT = nullptr;
PFNGLFRAMEBUFFERTEXTURE2DEXTPROC glFramebufferTexture2DEXT = nullptr;
PFNGLFRAMEBUFFERTEXTURE3DEXTPROC glFramebufferTexture3DEXT = nullptr;
PFNGLFRAMEBUFFERRENDERBUFFEREXTPROC glFramebufferRenderbufferEXT = nullptr;
PFNGLGETFRAMEBUFFERATTACHMENTPARAMETERIVEXTPROC glGetFramebufferAttachmentParameterivEXT = nullptr;
PFNGLGENERATEMIPMAPEXTPROC glGenerateMipmapEXT = nullptr;
PFNGLTEXBUMPPARAMETERFVATIPROC glTexBumpParameterfvATI = nullptr;
PFNGLGETTEXBUMPPARAMETERIVATIPROC glGetTexBumpParameterivATI = nullptr;
PFNGLGETTEXBUMPPARAMETERFVATIPROC glGetTexBumpParameterfvATI = nullptr;
PFNGLSAMPLECOVERAGEPROC glSampleCoverage = nullptr;

} // namespace sgl

// The result has no useful signature yet: cast it to the function's PFN type before calling it.
sgl::Function sgl::getProcAddress(const std::string& name) {
    return platform::glFunction(name.c_str());
}
