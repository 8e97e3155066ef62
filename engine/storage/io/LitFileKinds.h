#pragma once

#include <QString>
#include <QStringList>

/// Extensions of a document's files, without their dot: as they are written ("vrkXml"), or in lower
/// case, in which extensions are compared.
/// @{
inline QString GetPackageExtension() { return QStringLiteral("vrk"); }
inline QString GetDocumentXmlExtension(bool lowerCase = true) {
    return lowerCase ? QStringLiteral("vrkxml") : QStringLiteral("vrkXml");
}
inline QString GetGeometryExtension(bool lowerCase = true) {
    return lowerCase ? QStringLiteral("vrkgeom") : QStringLiteral("vrkGeom");
}
inline QString GetShortGeometryExtension() { return QStringLiteral("geom"); }
inline QString GetViewsExtension(bool lowerCase = true) {
    return lowerCase ? QStringLiteral("vrkview") : QStringLiteral("vrkView");
}
inline QString GetScenarioExtension(bool lowerCase = true) {
    return lowerCase ? QStringLiteral("vrksce") : QStringLiteral("vrkSce");
}
inline QString GetProjectExtension(bool lowerCase = true) {
    return lowerCase ? QStringLiteral("vrkproj") : QStringLiteral("vrkProj");
}
/// @}

/// Of what stands for a document of several files, none of which can be encrypted; in lower case.
inline QStringList ListXmlExtensions() {
    return {GetDocumentXmlExtension(), GetProjectExtension(), QStringLiteral("xml")};
}
