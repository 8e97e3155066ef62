/*
 * Makes areas of the drawing react to the mouse. WriteHotSpot adds a transparent group whose event
 * attributes call functions of the embedded script, and these find their elements by id.
 * BuildScript puts that script together during Begin, while AddToolTipGroup supplies the one tool
 * tip that all hot spots share, at End. The ids and function names in the script text and in the
 * C++ code must therefore change together.
 */
#include "engine/vectorize/write/LitHotSpot.h"
#include "engine/vectorize/write/LitSvgFormat.h"
#include "engine/vectorize/write/LitVectoWriterSVG.h"

#include <QScopedValueRollback>

// Hot spots, their tool tip, and the document's script.

namespace {

// Lets a page that embeds the drawing call ShowPaper through its top window; viewers without such
// a window skip the assignment.
constexpr const char* SCRIPT_GLUE = R"js(
if(typeof(top) != "undefined")
{
	top.ShowPaper = ShowPaper;
}
)js";

// ShowToolTip turns mouse pixels into user units: it takes off the pan, divides by the zoom, and
// scales by view box over pixel size. One pixel is vboxH / svgH / zoom, so a page 297 mm high,
// about 1122 pixels at 3.779 per millimetre, gives 0.265 units and a font size of 3.18; at zoom 2
// both halve, and the tip keeps its size on the screen. The font size must be set before getBBox,
// because the background and the shadow take their size from the measured text.
constexpr const char* SCRIPT_HOT_SPOTS = R"js(
function ShowHotSpot(evt,hotspotid)
{
	var hotSpot = evt.target.ownerDocument.getElementById("hotspot." + hotspotid);
	if (hotSpot) hotSpot.setAttribute("opacity", ".5");
}

function HideHotSpot(evt,hotspotid)
{
	var doc = evt.target.ownerDocument;
	var hotSpot = doc.getElementById("hotspot." + hotspotid);
	if (hotSpot) hotSpot.setAttribute("opacity", "0");
	var toolTip = doc.getElementById("ToolTip");
	if (toolTip) toolTip.setAttribute("visibility", "hidden");
}

function ShowToolTip(evt,hotspotid,strTooltip)
{
	if (strTooltip == "") return;
	var doc = evt.target.ownerDocument;
	var text = doc.getElementById("ToolTipText");
	if (!text) return;
	text.firstChild.data = " " + strTooltip + "  ";
	var toolTip = doc.getElementById("ToolTip");
	if (!toolTip) return;
	toolTip.setAttribute("visibility", "visible");
	toolTip.setAttribute("opacity", ".95");

	var root = doc.documentElement;
	var toPixels = function(length) {
		return parseFloat(length) * (length.indexOf("mm") < 0 ? 1 : 3.779);
	};
	var viewBox = root.getAttribute("viewBox").split(" ").map(Number);
	var x0 = viewBox[0], y0 = viewBox[1], vboxW = viewBox[2], vboxH = viewBox[3];
	var svgW = toPixels(root.getAttribute("width")), svgH = toPixels(root.getAttribute("height"));
	if (typeof(top) == "undefined" || !top || top.svgctl1) {
		// Fitted to the window of a page: the view box grows to the window's shape.
		svgW = window.innerWidth;
		svgH = window.innerHeight;
		var realW = Math.max(vboxW, vboxH * svgW / svgH);
		var realH = Math.max(vboxH, vboxW * svgH / svgW);
		x0 -= (realW - vboxW) / 2;
		y0 -= (realH - vboxH) / 2;
		vboxW = realW;
		vboxH = realH;
	}
	var zoom = root.currentScale, pan = root.currentTranslate;
	var xPos = (evt.clientX + 10 - pan.x) / zoom * vboxW / svgW + x0;
	var yPos = (evt.clientY + 5 - pan.y) / zoom * vboxH / svgH + y0;
	toolTip.setAttribute("transform", "translate(" + xPos + "," + yPos + ")");

	var pixel = vboxH / svgH / zoom;
	var fontSize = 12 * pixel;
	text.setAttribute("font-size", fontSize);
	text.setAttribute("y", fontSize);
	var box = text.getBBox();
	var background = doc.getElementById("ToolTipBG");
	if (background) {
		background.setAttribute("stroke-width", pixel);
		background.setAttribute("width", box.width);
		background.setAttribute("height", box.height + fontSize / 2);
	}
	var shadow = doc.getElementById("ToolTipShadow");
	if (shadow) {
		shadow.setAttribute("width", box.width);
		shadow.setAttribute("height", box.height + fontSize / 2);
		shadow.setAttribute("x", 3 * pixel);
		shadow.setAttribute("y", 3 * pixel);
	}
}
)js";

/// Width, height and view box of the page with its margin are filled in.
constexpr const char* SCRIPT_SHOW_PAPER = R"js(
function ShowPaper()
{
	var doc = getDocument();
	var paper = doc.getElementById("paperID");
	if (paper) {
		paper.setAttribute("transform", "scale(1)");
		paper.setAttribute("opacity", "1");
		paper.setAttribute("visibility", "visible");
	}
	var root = doc.getRootElement();
	if (root) {
		root.setAttribute("width", "%1");
		root.setAttribute("height", "%2");
		root.setAttribute("viewBox", "%3 %3 %4 %5");
	}
}
)js";

// In millimetres, on every side. A page of 210 by 297 gets a view box that starts at -5 -5 and
// measures 220 by 307.
constexpr double PAPER_MARGIN = 5;

/// In double quotes, and in printable ASCII, which passes any XML parser unchanged.
QString ToScriptString(const QString& text) {
    QString literal(u'"');
    for (const QChar character : text) {
        const char16_t code = character.unicode();
        if (code < u' ' || code > u'~' || code == u'"' || code == u'\\')
            literal += QString::asprintf("\\u%04x", unsigned(code));
        else
            literal += character;
    }
    return literal + u'"';
}

} // namespace

QString CLitVectoWriterSVG::BuildScript() const {
    const QSizeF size = m_pageSize + QSizeF(2 * PAPER_MARGIN, 2 * PAPER_MARGIN);
    // The arguments apply to the last script alone, as the member call binds tighter than the plus
    // signs.
    return QString::fromLatin1(SCRIPT_GLUE) +
           QString::fromLatin1(m_bHotSpots ? SCRIPT_HOT_SPOTS : "") +
           QString::fromLatin1(SCRIPT_SHOW_PAPER)
               .arg(svg::Millimetres(size.width()), svg::Millimetres(size.height()),
                    svg::Number(-PAPER_MARGIN), svg::Number(size.width()),
                    svg::Number(size.height()));
}

void CLitVectoWriterSVG::WriteHotSpot(const CLitHotSpot& hotSpot) {
    if (!m_bHotSpots) return;
    // Counts from 0 and forms the id "hotspot.0", which the script rebuilds from the number passed
    // to its handlers. The two strings for onmousemove go in with a single arg call, so a tool tip
    // that contains "%1" stays as it is.
    const QString number = QString::number(m_nHotSpots++);
    const platform::XmlElement group =
        svg::Add(m_group, "g",
                 {{"id", "hotspot." + number},
                  {"onmouseover", QStringLiteral("ShowHotSpot(evt,'%1')").arg(number)},
                  {"onmouseout", QStringLiteral("HideHotSpot(evt,'%1')").arg(number)},
                  {"onmousemove", QStringLiteral("ShowToolTip(evt,'%1',%2)")
                                      .arg(number, ToScriptString(hotSpot.m_toolTip))},
                  {"opacity", "0"}});
    const platform::XmlElement link =
        svg::Add(group, "a", {{"xlink:href", svg::Printable(hotSpot.m_link)}});
    if (!hotSpot.m_outline.empty()) {
        // WriteContours appends to m_group, so the link stands in for it during the call; the
        // rollback restores the group on return. Otherwise the outline would land outside the
        // link.
        const QScopedValueRollback inLink(m_group, link);
        return WriteContours(hotSpot.m_outline, {.m_fill = hotSpot.m_color});
    }
    // Without an outline, the box between the two corners serves as the sensitive area. It has to
    // be filled: the root sets no fill, and an unfilled inside wouldn't notice the mouse. Opacity
    // 0 on the group hides the red yet keeps the events coming.
    const platform::XmlElement box = link.appendElement("rect");
    SetRect(box, {QPointF(hotSpot.m_boxMin.x, hotSpot.m_boxMin.y),
                  QPointF(hotSpot.m_boxMax.x, hotSpot.m_boxMax.y)});
    box.setAttribute("style", "fill:#ff0000");
}

void CLitVectoWriterSVG::AddToolTipGroup() const {
    // Provisional geometry; ShowToolTip sets the real width and height of both rectangles from the
    // text.
    const auto place = [](const platform::XmlElement& element) {
        element.setAttribute("x", "0");
        element.setAttribute("y", "0");
        element.setAttribute("width", "30");
        element.setAttribute("height", "8");
        return element;
    };
    const platform::XmlElement group = svg::Add(m_group, "g",
                                                {{"id", "ToolTip"},
                                                 {"visibility", "hidden"},
                                                 {"opacity", "0"},
                                                 {"transform", "translate(0,0)"}});
    // Shadow, background and text follow in painting order, each covering the one before.
    place(svg::Add(
        group, "rect",
        {{"id", "ToolTipShadow"}, {"opacity", "0.20"}, {"fill", "black"}, {"stroke", "none"}}));
    place(svg::Add(group, "rect", {{"id", "ToolTipBG"}, {"fill", "#ffffe1"}, {"stroke", "black"}}));
    // The text can't be left empty: ShowToolTip writes into the first child node, which exists
    // because of this placeholder.
    place(svg::Add(group, "text",
                   {{"xml:space", "preserve"}, {"id", "ToolTipText"}, {"fill", "black"}}))
        .setText("tooltip");
}
