/*
 * Builds the skeleton of an SVG document in memory and saves it. Begin sets up the root, the
 * script, the shared definitions and an outermost group; m_group then points at the element that
 * receives the next content. BeginGroup moves it one level down and EndGroup one level up, so the
 * calls must pair. End adds the tool tip, saves, and passes a failure on as a message that is
 * shown later.
 */
#include "engine/vectorize/write/LitVectoWriterSVG.h"

#include "engine/geometry/LitNewId.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/vectorize/write/LitSvgFormat.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QTimer>

// The document and its groups.

namespace {

constexpr int TEXT_UNABLE_TO_WRITE = 82702;

/// Where saving failed last; closing the message repaints, and that would save and fail again.
std::optional<QString>& GetFailedFolder() {
    static std::optional<QString> folder;
    return folder;
}

void ReportFailedSave(const QString& path) {
    const QString folder = QFileInfo(path).absolutePath();
    // The exchange stores the new folder and hands back the previous one. Two failures in a row in
    // one folder give one message; a failure in another folder speaks up again.
    if (std::exchange(GetFailedFolder(), folder) == folder) return;
    // The path is captured by value, since the caller's string may be gone when the timer fires.
    QTimer::singleShot(0, QCoreApplication::instance(),
                       [path] { platform::tell(platform::text(TEXT_UNABLE_TO_WRITE) + path); });
}

} // namespace

bool CLitVectoWriterSVG::Begin(const QString& path, const QSizeF& pageSize,
                               const CLitVectorizeProperties* settings) {
    CLitVectoWriter::Begin(path, pageSize, settings);
    m_document = {};
    m_documentId = NewIdString();
    const platform::XmlElement declaration = m_document.root().appendInstruction("xml");
    declaration.setAttribute("version", "1.0");
    declaration.setAttribute("encoding", "UTF-8");
    declaration.setAttribute("standalone", "no");

    // The view box has the page's numbers without a unit, so one user unit is one millimetre: 210
    // by 297 for the default page.
    const QStringList viewBox{svg::Number(0), svg::Number(0), svg::Number(pageSize.width()),
                              svg::Number(pageSize.height())};
    const platform::XmlElement root = svg::Add(m_document.root(), "svg",
                                               {{"xmlns", "http://www.w3.org/2000/svg"},
                                                {"xmlns:xlink", "http://www.w3.org/1999/xlink"},
                                                {"width", svg::Millimetres(pageSize.width())},
                                                {"height", svg::Millimetres(pageSize.height())},
                                                {"viewBox", viewBox.join(u' ')},
                                                {"stroke-linejoin", "round"},
                                                {"stroke-linecap", "round"},
                                                {"fill", "none"},
                                                {"fill-rule", "evenodd"}});
    root.appendElement("desc").setText("Kavro Vornic Export");
    svg::Add(root, "script", {{"type", "text/ecmascript"}}).appendCData(BuildScript());
    m_definitions = root.appendElement("defs");
    m_group = root.appendElement("g");
    return true;
}

bool CLitVectoWriterSVG::End() {
    // Added last because SVG paints in document order: the tool tip has to lie above everything
    // drawn before.
    if (m_bHotSpots && CLitPreferences::GetInstance().GetSvgOutputShowTooltip()) AddToolTipGroup();
    if (!m_document.save(m_path)) {
        ReportFailedSave(m_path);
        return false;
    }
    GetFailedFolder().reset();
    return true;
}

void CLitVectoWriterSVG::BeginGroup(const CLitVectoGroupInfo& group) {
    CLitVectoWriter::BeginGroup(group);
    m_group = m_group.appendElement("g");
    if (!group.m_id.isEmpty()) m_group.setAttribute("id", svg::Printable(group.m_id));
    if (!group.m_bVisible) m_group.setAttribute("visibility", "hidden");
    if (group.m_opacity) m_group.setAttribute("opacity", svg::Number(*group.m_opacity, 2));
    if (group.m_scale)
        m_group.setAttribute("transform",
                             QStringLiteral("scale(%1)").arg(svg::Number(*group.m_scale)));
    // Elements written later without a style of their own inherit the stroke from here.
    if (group.m_lineStyle) m_group.setAttribute("style", BuildStrokeStyle(*group.m_lineStyle));
}

void CLitVectoWriterSVG::EndGroup() {
    CLitVectoWriter::EndGroup();
    m_group = m_group.parent();
}
