/*
 * Judges files by their extensions and builds the filter texts of file dialogs. Two tables pair
 * the number of a description with its patterns; GetOpenFilter offers the rows that canOpen
 * accepts, while GetImageFilter takes its rows without asking. Formats that aren't the program's
 * own depend on the plug-in registry. Writing the own ones depends on formatFlags, which is 0
 * until SetFormatFlags is called.
 */
#include "engine/storage/io/LitIO.h"

#include "engine/storage/io/LitFileKinds.h"
#include "Fennix/net/LitURI.h"
#include "sgl/io/sglModelFile.h"
#include "sgl/io/sglPluginRegistry.h"

#include "platform/Texts.h"

#include <QFile>

#include <algorithm>

namespace {

// Patterns are separated by ";" and each begins with "*.", two characters that canOpen cuts off to
// get the extension.
struct Filter {
    int text;
    const char* patterns;
};

constexpr Filter documentFilters[] = {
    {71100, "*.vrk"},     {71101, "*.vrkXml"},           {71102, "*.vrkGeom;*.geom"},
    {71103, "*.vrkProj"}, {71104, "*.jpg;*.jpeg;*.jpe"}, {71105, "*.bmp"},
    {71106, "*.svg"},     {71161, "*.vrkSce"},           {71162, "*.vrkView"}};

constexpr Filter imageFilters[] = {{71107, "*.bmp"}, {71108, "*.jpg;*.jpeg;*.jpe"},
                                   {71109, "*.tga"}, {71160, "*.png"},
                                   {71106, "*.svg"}, {71110, "*.rgb"}};

// The separator also closes the part, so parts can be strung together directly: with "|" a bitmap
// row ends in "|*.bmp|".
QString filterPart(int text, const QString& patterns, QChar separator) {
    return platform::text(text) + separator + patterns + separator;
}

QChar separatorOf(int mode) { return mode == 0 ? QChar('\0') : QChar('|'); }

// This is the 4096 that SetFormatFlags documents, tested as a single bit, so other bits may be set
// beside it.
constexpr std::int32_t writesOwnFormats = 0x1000;
std::int32_t formatFlags = 0;

// The comparison is exact, so callers pass the extension in lower case.
bool isOwnFormat(const QString& extension) {
    static const std::set<QString> extensions{
        GetPackageExtension(),  GetDocumentXmlExtension(),   QStringLiteral("xml"),
        GetGeometryExtension(), GetShortGeometryExtension(), GetProjectExtension(),
        GetScenarioExtension(), GetViewsExtension()};
    return extensions.contains(extension);
}

/// Pictures, for one, can be opened as documents only where a plug-in reads them as models.
bool canOpen(const Filter& filter) {
    // One readable pattern is enough: the row "*.jpg;*.jpeg;*.jpe" appears whole if a reader
    // exists for any of the three.
    return std::ranges::any_of(QString(filter.patterns).split(';'), [](const QString& pattern) {
        const QString extension = pattern.mid(2).toLower();
        if (isOwnFormat(extension)) return true;
        const std::string library = sglFindPluginLibrary(extension.toStdString());
        // A library that knows the extension may still have no model reader for it, so it is
        // loaded and then asked. Building the open filter can thus load plug-ins.
        return !library.empty() && sglLoadPlugin(library) &&
               sglFindModelReader(extension.toStdString());
    });
}

} // namespace

// Narrower than isOwnFormat: project, scenario and views files don't count as documents here.
bool CLitIO::IsDocumentFile(const QString& path) {
    const QString extension = GetExtension(path).toLower();
    return extension == GetPackageExtension() || extension == GetGeometryExtension() ||
           extension == GetShortGeometryExtension() || extension == GetDocumentXmlExtension() ||
           extension == QLatin1String("xml");
}

bool CLitIO::IsImageFileExtension(const QString& path) {
    static const std::set<QString> extensions{"rgb", "jpg", "jpeg", "jpe", "bmp", "tga", "png"};
    return extensions.contains(GetExtension(path).toLower());
}

bool CLitIO::HasBmpExtension(const QString& path, bool checkContent) {
    if (GetExtension(path).toLower() != QLatin1String("bmp")) return false;
    QFile file(ToSystemPath(path));
    // Without `checkContent` the file isn't opened, so the name alone decides, even for a file
    // that doesn't exist.
    return !checkContent || (file.open(QIODevice::ReadOnly) && file.read(2) == "BM");
}

const std::set<QString>& CLitIO::GetKnownExtensions() {
    static const std::set<QString> extensions = [] {
        // The pieces join into one text that is split at single spaces, so each piece but the last
        // must end with a space; otherwise "mod" and "model" would merge into one word.
        const QString known =
            "vrk vrkxml xml vrkgeom geom vrkview vrksce vrkproj svi "
            // Products and their exchange formats
            "3ds asm blkasm blkprt dlv dlv3 exp flt hsf iam iges igs ipt md3 mod "
            "model nerb obj prt sab sat session step stl stp trvdrawing trvexp "
            "trvpart trvproduct trvshape txp u3d vda wrl x_b x_t xaml xas xmt_bin "
            "xmt_txt xpr "
            // Images
            "bmp gif jpe jpeg jpg png rgb svg tga tif tiff "
            // Office documents
            "csv doc docx htm html odp ods odt pdf pps ppsx ppt pptx rtf txt xls "
            "xlsx "
            // Archives and programs
            "7z bz2 cab gz rar tar zip exe";
        const QStringList list = known.split(' ');
        return std::set<QString>(list.begin(), list.end());
    }();
    return extensions;
}

bool CLitIO::MayBePage(const QString& extension) {
    const QString known = extension.toLower();
    // "htm" and "html" are in the known list, so they are let through first. Then "pdf" gives
    // false, while an unlisted "php" or an empty extension gives true.
    return known.startsWith(u"htm") || !GetKnownExtensions().contains(known);
}

void CLitIO::GetOpenFilter(QString& text, int mode) {
    const QChar separator = separatorOf(mode);
    QStringList all;
    QString filters;
    for (const Filter& filter : documentFilters) {
        if (!canOpen(filter)) continue;
        all << filter.patterns;
        filters += filterPart(filter.text, filter.patterns, separator);
    }
    // The entry that joins all accepted patterns comes first, then the single rows, then what the
    // caller had in the text.
    text = filterPart(10522, all.join(';'), separator) + filters + text;
}

void CLitIO::GetImageFilter(QString& text, bool withoutRgb, QString* allPatterns) {
    QStringList patterns;
    for (const Filter& filter : imageFilters)
        patterns << filter.patterns;
    const QString all = patterns.join(';');
    text += filterPart(10531, all, '|');
    for (const Filter& filter : imageFilters)
        if (!withoutRgb || filter.text != 71110)
            text += filterPart(filter.text, filter.patterns, '|');
    if (allPatterns) *allPatterns = all;
}

void CLitIO::GetAllFilesFilter(QString& text, int mode) {
    text += filterPart(10536, "*.*", separatorOf(mode));
}

void CLitIO::SetFormatFlags(std::int32_t flags) { formatFlags = flags; }
std::int32_t CLitIO::GetFormatFlags() { return formatFlags; }

bool CLitIO::IsReadableExtension(const QString& extension) {
    // Finding a library suffices here; unlike canOpen, this neither loads it nor looks for a model
    // reader.
    return isOwnFormat(extension) || !sglFindPluginLibrary(extension.toStdString()).empty();
}

bool CLitIO::IsWritableExtension(const QString& extension) {
    if (isOwnFormat(extension)) return formatFlags & writesOwnFormats;
    static const std::set<QString> exports{"wrl", "stl",  "obj",  "3ds",    "u3d",
                                           "pdf", "xaml", "nerb", "dralith"};
    // Being on the export list isn't enough: a plug-in for the extension must be found as well.
    return exports.contains(extension) && !sglFindPluginLibrary(extension.toStdString()).empty();
}
