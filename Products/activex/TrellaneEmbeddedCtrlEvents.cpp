/*
 * Tells the container's scripts what happens in the control, and gives the dispatch table the
 * events and named constants that those scripts see. The Notify methods turn what they are told
 * into events and end in Fire(), many by way of FireText(), which cuts long texts into pieces.
 * Fire() drops an event while IsDeaf() holds, and otherwise keeps what is in use alive while the
 * handlers run. Its result carries the handlers' answer back, on which ReportError() relies. The
 * end of a playback may be held back in m_playEnd while a link is followed, so NotifyPlayBegin()
 * and NotifyPlayEnd() have to be read together.
 */
#include "engine/viewport/LitUnseen.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "platform/WindowHold.h"
#include "Products/activex/TrellaneEmbeddedCtrl.h"
#include "Products/activex/TrellaneEmbeddedFrame.h"

#include <QScopedValueRollback>
#include <QTimer>

#include <algorithm>
#include <utility>

// What containers hear of the control, and the names that its members and events go by.

namespace {

// Each value links a line of AddEvents() with the calls of Fire() that send the event, so a new
// event needs both. A sink that is bound to a number would hear another event if existing values
// moved.
enum EventId : std::int32_t {
    EVENT_CHANGE_SELECTION = 101,
    EVENT_LINK = 102,
    EVENT_GET_HIGHLIGHT = 103,
    EVENT_LOOSE_HIGHLIGHT = 104,
    EVENT_CHANGE_PROPERTIES = 105,
    EVENT_CHANGE_POS = 106,
    EVENT_CHANGE_CONFIGURATION = 107,
    EVENT_CHANGE_LAYER = 108,
    EVENT_ADD_ACTORS = 109,
    EVENT_REMOVE_ACTORS = 110,
    EVENT_PLAY_CHANGE_POS = 111,
    EVENT_BEGIN_LOAD_MODEL = 112,
    EVENT_END_LOAD_MODEL = 113,
    EVENT_CHANGE_VISIBILITY = 114,
    EVENT_CLICK = 115,
    EVENT_DBL_CLICK = 116,
    EVENT_PLAY_BEGIN = 117,
    EVENT_PLAY_END = 118,
    EVENT_CHANGE_MARKER = 119,
    EVENT_PLAY_CHANGE_MARKER = 120,
    EVENT_DISPLAY_LESS_THAN32_BITS = 121,
    EVENT_CHANGE_VIEWS = 122,
};

constexpr int TEXT_LOW_COLOR_DEPTH = 84000;

/// In characters.
constexpr qsizetype LONGEST_TEXT = 262144;

/// Frames are told as whole numbers, towards zero.
std::int32_t ToFrame(float time) { return std::int32_t(time); }

} // namespace

// Each line describes the list that Fire() gets for that id, in the same order: Link declares a
// text and a flag, and NotifyLink() passes link and autoLink. Who changes one side has to change
// the other.
void CtrellaneEmbeddedCtrl::AddEvents(Table& table) {
    using enum platform::ValueType;
    table.event(readyStateChangeEvent, "ReadyStateChange", {{"ReadyState", Long}});
    // CancelDisplay has to stay the last argument, since ReportError() takes the last value of the
    // answer for it.
    table.event(errorEvent, "Error",
                {{"Number", Short},
                 {"Description", Text},
                 {"Scode", Long},
                 {"Source", Text},
                 {"HelpFile", Text},
                 {"HelpContext", Long},
                 {"CancelDisplay", Bool}});
    table.event(EVENT_CHANGE_SELECTION, "ChangeSelection", {{"strSelection", Text}});
    table.event(EVENT_LINK, "Link", {{"strLink", Text}, {"bAutoLink", Bool}});
    table.event(EVENT_GET_HIGHLIGHT, "GetHighlight", {{"strName", Text}});
    table.event(EVENT_LOOSE_HIGHLIGHT, "LooseHighlight", {{"strName", Text}});
    table.event(EVENT_CHANGE_PROPERTIES, "ChangeProperties", {{"strPropertyMap", Text}});
    table.event(EVENT_CHANGE_POS, "ChangePos", {{"lPos", Long}});
    table.event(EVENT_CHANGE_CONFIGURATION, "ChangeConfiguration",
                {{"strConfigurationName", Text}});
    table.event(EVENT_CHANGE_LAYER, "ChangeLayer", {{"strLayerName", Text}});
    table.event(EVENT_ADD_ACTORS, "AddActors", {{"strSelection", Text}});
    table.event(EVENT_REMOVE_ACTORS, "RemoveActors", {{"strSelection", Text}});
    table.event(EVENT_PLAY_CHANGE_POS, "PlayChangePos", {{"lPos", Long}});
    table.event(EVENT_BEGIN_LOAD_MODEL, "BeginLoadModel");
    table.event(EVENT_END_LOAD_MODEL, "EndLoadModel", {{"strSelection", Text}});
    table.event(EVENT_CHANGE_VISIBILITY, "ChangeVisibility", {{"strSelection", Text}});
    table.event(EVENT_CLICK, "Click", {{"strName", Text}});
    table.event(EVENT_DBL_CLICK, "DblClick", {{"strName", Text}});
    table.event(EVENT_PLAY_BEGIN, "PlayBegin", {{"lPos", Long}});
    table.event(EVENT_PLAY_END, "PlayEnd", {{"lPos", Long}});
    table.event(EVENT_CHANGE_MARKER, "ChangeMarker", {{"strLabel", Text}});
    table.event(EVENT_PLAY_CHANGE_MARKER, "PlayChangeMarker", {{"strLabel", Text}});
    table.event(EVENT_DISPLAY_LESS_THAN32_BITS, "DisplayLessThan32Bits");
    table.event(EVENT_CHANGE_VIEWS, "ChangeViews", {{"strViewID", Text}});
}

// Gives back the arguments as they are after the event. While the control is deaf they come back
// as they were passed, so a caller that reads an answer finds its own default there. A dropped
// event isn't kept for later.
QVariantList CtrellaneEmbeddedCtrl::Fire(std::int32_t id, QVariantList arguments) {
    if (IsDeaf()) return arguments;
    // A handler may let go of the control or name another document. Without this, the members used
    // below could be gone before fire() returns.
    const Hold hold(*this);
    std::optional<platform::WindowHold> frame;
    // There is no frame before the first window, and events go out even so. Declared after the
    // hold, this one is released first, while the control is still there.
    if (m_frame) frame.emplace(m_frame);
    return m_events.fire(id, std::move(arguments));
}

// A text of up to 262144 characters, also an empty one, goes out as a single event. A longer one
// becomes several events of the same id: one that opens with the whole length, the pieces in
// order, and one that closes. With 600000 characters these are five events, the pieces starting at
// 0, 262144 and 524288. Each goes through Fire() by itself, so handlers run between the pieces.
void CtrellaneEmbeddedCtrl::FireText(std::int32_t id, const QString& text) {
    if (text.size() <= LONGEST_TEXT) {
        Fire(id, {text});
        return;
    }
    // Size is that of the whole text, not of a piece, so a page can tell when it has everything.
    Fire(id, {QStringLiteral("<LongString Size=\"%1\">").arg(text.size())});
    // mid() stops at the end of the text, so the last piece may be shorter: 75712 characters in
    // the example of 600000.
    for (qsizetype start = 0; start < text.size(); start += LONGEST_TEXT)
        Fire(id, {text.mid(start, LONGEST_TEXT)});
    Fire(id, {QStringLiteral("</LongString>")});
}

// One reason is enough: nobody has connected to the events, the container has frozen them, or
// LitUnseen is on. A control without a site can still be heard.
bool CtrellaneEmbeddedCtrl::IsDeaf() const {
    return !m_events.hasSinks() || (m_pSite && m_pSite->eventsFrozen()) || LitUnseen::IsOn();
}

// The new state is stored before the event goes out, so a handler already finds it, and setting
// the same state again from there fires nothing. That also spares the page a second event when a
// download has set LIT_COMPLETE and OnDocumentOpened() sets it once more.
void CtrellaneEmbeddedCtrl::SetReadyState(std::int32_t state) {
    if (std::exchange(m_nReadyState, state) != state) Fire(readyStateChangeEvent, {state});
}

// While the page's settings are applied, the flag is neither set nor cleared. Otherwise the site
// hears of each change, even when the flag was set before, but not when it is cleared.
void CtrellaneEmbeddedCtrl::SetModified(bool modified) {
    if (m_bAppliesSettings) return;
    m_bModified = modified;
    if (modified && m_pSite) m_pSite->onModified();
}

void CtrellaneEmbeddedCtrl::ReportError(std::int32_t code, const QString& description,
                                        std::int32_t helpContext) {
    // The code goes out twice, since Number has room for its low 16 bits alone: 0x80004005 arrives
    // there as 0x4005, which is 16389, and whole in Scode. A help file is named only when there is
    // a context to look up in it. The false at the end is what the page sets to true to keep the
    // message away. When the control is deaf, it comes back unchanged and the user is told.
    const QVariantList answer =
        Fire(errorEvent, {std::int16_t(code), description, code, "KavroPlayerActiveX",
                          helpContext ? "KavroPlayerActiveX.hlp" : "", helpContext, false});
    // The page may show it in its own way.
    if (!answer.last().toBool()) platform::tell(description);
}

void CtrellaneEmbeddedCtrl::WarnLowColorDepth() {
    // The event goes out whether or not the message is wanted. The setting is read after it, so a
    // value that a handler changes counts at once.
    Fire(EVENT_DISPLAY_LESS_THAN32_BITS);
    if (m_bWarningIfLessThan32Bits) platform::tell(platform::text(TEXT_LOW_COLOR_DEPTH));
}

void CtrellaneEmbeddedCtrl::NotifyChangeSelection(const QString& selection) {
    FireText(EVENT_CHANGE_SELECTION, selection);
}

// The link goes out whole, since FireText() has no place for the second argument.
void CtrellaneEmbeddedCtrl::NotifyLink(const QString& link, bool autoLink) {
    // Makes IsFollowingLink() true during the event when autoLink is set. Afterwards the former
    // value is back, so an event within another one doesn't clear the flag too early.
    const QScopedValueRollback telling(m_bTellsLink, autoLink);
    Fire(EVENT_LINK, {link, autoLink});
}

void CtrellaneEmbeddedCtrl::NotifyGetHighlight(const QString& actor) {
    FireText(EVENT_GET_HIGHLIGHT, actor);
}

void CtrellaneEmbeddedCtrl::NotifyLooseHighlight(const QString& actor) {
    FireText(EVENT_LOOSE_HIGHLIGHT, actor);
}

void CtrellaneEmbeddedCtrl::NotifyChangeProperties(const QString& propertyMap) {
    FireText(EVENT_CHANGE_PROPERTIES, propertyMap);
}

// The fraction is dropped, not rounded: 12.9 is told as 12, and -0.5 as 0.
void CtrellaneEmbeddedCtrl::NotifyChangePos(float time) { Fire(EVENT_CHANGE_POS, {ToFrame(time)}); }

void CtrellaneEmbeddedCtrl::NotifyChangeConfiguration(const QString& configuration) {
    FireText(EVENT_CHANGE_CONFIGURATION, configuration);
}

void CtrellaneEmbeddedCtrl::NotifyChangeLayer(const QString& layer) {
    FireText(EVENT_CHANGE_LAYER, layer);
}

void CtrellaneEmbeddedCtrl::NotifyAddActors(const QString& actors) {
    FireText(EVENT_ADD_ACTORS, actors);
}

void CtrellaneEmbeddedCtrl::NotifyRemoveActors(const QString& actors) {
    FireText(EVENT_REMOVE_ACTORS, actors);
}

void CtrellaneEmbeddedCtrl::NotifyPlayChangePos(float time) {
    Fire(EVENT_PLAY_CHANGE_POS, {ToFrame(time)});
}

void CtrellaneEmbeddedCtrl::NotifyBeginLoadModel() { Fire(EVENT_BEGIN_LOAD_MODEL); }

void CtrellaneEmbeddedCtrl::NotifyEndLoadModel(const QString& actors) {
    FireText(EVENT_END_LOAD_MODEL, actors);
}

void CtrellaneEmbeddedCtrl::NotifyChangeVisibility(const QString& actors) {
    FireText(EVENT_CHANGE_VISIBILITY, actors);
}

void CtrellaneEmbeddedCtrl::NotifyClick(const QString& actor) { FireText(EVENT_CLICK, actor); }

void CtrellaneEmbeddedCtrl::NotifyDblClick(const QString& actor) {
    FireText(EVENT_DBL_CLICK, actor);
}

// An end that still waits is taken away together with this beginning, and the timer of
// NotifyPlayEnd() then finds nothing to tell. If a sequence ends while a link is followed and the
// next one begins before that end was told, the page hears neither, and its next event of the two
// is the end of the new sequence.
void CtrellaneEmbeddedCtrl::NotifyPlayBegin(float time) {
    // For the page, which hasn't heard of its end, the one before goes on.
    if (!std::exchange(m_playEnd, {})) Fire(EVENT_PLAY_BEGIN, {ToFrame(time)});
}

void CtrellaneEmbeddedCtrl::NotifyPlayEnd(float time) {
    // Pages begin the next sequence then, and a link that is followed would wait for that one, too.
    if (m_linkOrigin) {
        // A later end replaces the time of one that still waits, so the page is told one end, with
        // the latest time.
        m_playEnd = time;
        // Asks again every 10 ms: the call lands in this branch and stores the time anew until
        // m_linkOrigin is empty. Qt drops the call when m_timers is destroyed, so it can't reach a
        // control that is gone.
        QTimer::singleShot(s_nBusyPeriod, &m_timers, [this] {
            if (const auto end = std::exchange(m_playEnd, {})) NotifyPlayEnd(*end);
        });
        return;
    }
    // Set just for the duration of the handlers, in which a page may start the next playback. The
    // former value comes back even if another end is told meanwhile.
    const QScopedValueRollback telling(m_bTellsPlayEnd, true);
    Fire(EVENT_PLAY_END, {ToFrame(time)});
}

void CtrellaneEmbeddedCtrl::NotifyChangeMarker(const QString& marker) {
    FireText(EVENT_CHANGE_MARKER, marker);
}

void CtrellaneEmbeddedCtrl::NotifyPlayChangeMarker(const QString& marker) {
    FireText(EVENT_PLAY_CHANGE_MARKER, marker);
}

// Sent in one piece whatever its length, unlike the texts that take the way through FireText().
void CtrellaneEmbeddedCtrl::NotifyChangeViews(const QString& view) {
    Fire(EVENT_CHANGE_VIEWS, {view});
}

// Scripts may use the names or the bare numbers, so a changed value would alter what existing
// pages ask for. Several names may share a number, as crRrmRenderFirst and crRrmSmooth do with 0.
void CtrellaneEmbeddedCtrl::AddEnumerations(Table& table) {
    // crRrmRenderLast is one past the last mode, 11, and so marks the end of the range instead of
    // a mode. crMptMetaPropertyTypeLast does the same for the property types.
    table.enumeration("CrRender", {{"crRrmRenderFirst", 0},
                                   {"crRrmSmooth", 0},
                                   {"crRrmSmoothWithOutlines", 1},
                                   {"crRrmTechnical", 2},
                                   {"crRrmTechnicalFlat", 3},
                                   {"crRrmSilhouette", 4},
                                   {"crRrmFlat", 5},
                                   {"crRrmWireframe", 6},
                                   {"crRrmPoint", 7},
                                   {"crRrmShadedIllustration", 8},
                                   {"crRrmShadedIllustrationWithColors", 9},
                                   {"crRrmShadedIllustrationSimple", 10},
                                   {"crRrmCustomRendering", 11},
                                   {"crRrmRenderLast", 12}});
    table.enumeration(
        "CrRefreshType",
        {{"crRfsHighSpeedRefresh", 0}, {"crRfsScene", 1}, {"crRfsRefreshAntiAliasing", 2}});
    // The three names for 0 can't be told apart once they are passed.
    table.enumeration("CrActorVisibility", {{"crAtvUndefinedValues", 0},
                                            {"crAtvAllActors", 0},
                                            {"crAtvKeepActorVisibility", 0},
                                            {"crAtvVisible", 1},
                                            {"crAtvInvisible", 2},
                                            {"crAtvGhost", 3}});
    table.enumeration("CrMetaPropertyType", {{"crMptMetaPropertyTypeFirst", 0},
                                             {"crMptBoolean", 0},
                                             {"crMptInteger", 1},
                                             {"crMptFloating", 2},
                                             {"crMptString", 3},
                                             {"crMptDate", 4},
                                             {"crMptColor", 5},
                                             {"crMptMetaPropertyTypeLast", 6}});
    // Single bits that can be combined: animatable and visible together are 2 + 8 = 10.
    table.enumeration(
        "CrMetaPropertyAttribute",
        {{"crMpaAnimatable", 2}, {"crMpaAnimable", 2}, {"crMpaMergeable", 4}, {"crMpaVisible", 8}});
    table.enumeration("CrMetaPropertyUnit", {{"crMpuNone", 0},
                                             {"crMpuAcceleration", 1},
                                             {"crMpuAngle", 2},
                                             {"crMpuArea", 3},
                                             {"crMpuLength", 4},
                                             {"crMpuSpeed", 5},
                                             {"crMpuTime", 6},
                                             {"crMpuVolume", 7}});
    table.enumeration("CrDiggerRender", {{"crDgrOnionSkin", 0},
                                         {"crDgrOignonSkin", 0},
                                         {"crDgrXRay", 1},
                                         {"crDgrCuttingPlane", 2},
                                         {"crDgrZoom", 3}});
    table.enumeration("CrLayerColor", {{"crLycDefaultSelection", 0},
                                       {"crLycAssy", 1},
                                       {"crLycHighlight", 2},
                                       {"crLycAssyHighlight", 3}});
    // Bits again, and crObjAllChildren is the sum of the three: 1 + 2 + 4 = 7. A further kind
    // would need the bit 8, and the sum would have to grow with it.
    table.enumeration("CrObjectType", {{"crObjAssys", 1},
                                       {"crObjCADViews", 2},
                                       {"crObjCADCaptures", 4},
                                       {"crObjAllChildren", 7}});
    table.enumeration("CrMouseNavigation", {{"crNavigationSelect", 0},
                                            {"crNavigationRotate", 1},
                                            {"crNavigationPan", 2},
                                            {"crNavigationZoom", 3},
                                            {"crNavigationFlyThrough", 4}});
    table.enumeration("CrCollaborationFamily", {{"crClfNoCollaboration", 0},
                                                {"crClfAnnotation", 1},
                                                {"crClfCallout", 2},
                                                {"crClfCamera", 3},
                                                {"crClfCoordinateSystem", 4},
                                                {"crClfCuttingPlane", 5},
                                                {"crClfEnvironment", 6},
                                                {"crClfIntersectionLines", 7},
                                                {"crClfLighting", 8},
                                                {"crClfMagneticLine", 9},
                                                {"crClfMarkups", 10},
                                                {"crClfMeasurement", 11},
                                                {"crClfPanel", 12},
                                                {"crClfPaths", 13},
                                                {"crClfPMI", 14}});
    // The numbers have a gap, as 1 has no name here, so they can't be counted through from 0 to 4.
    table.enumeration("CrApplicationProfile", {{"crApplicationProfileStandard", 0},
                                               {"crApplicationProfileHighSpeed", 2},
                                               {"crApplicationProfileHighQuality", 3},
                                               {"crApplicationProfileSafe", 4}});
    // A mask: ground shadow and grid without the render mode are 1 + 4 = 5. crOdpAll is -1, which
    // has all bits set, so it would also cover bits that get a name later. It is the value that
    // m_nOverloadedDocProperties starts with.
    table.enumeration("CrOverloadedDocumentProperties", {{"crOdpNone", 0},
                                                         {"crOdpRenderGroundShadow", 1},
                                                         {"crOdpRenderMode", 2},
                                                         {"crOdpGroundGrid", 4},
                                                         {"crOdpAll", -1}});
}
