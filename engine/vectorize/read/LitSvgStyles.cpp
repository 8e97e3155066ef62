/*
 * Turns the styling of SVG elements into changes of a vector style. ParseStyleSheet and AddRule
 * sort the rules of style sheets into m_rules, while ReadStops and AddGradient boil each gradient
 * down to one flat colour. ReadStyle then gathers what rules, the "style" attribute and plain
 * attributes state about an element and hands it, property by property, to SetProperty and
 * SetLink. Rules and gradients are looked up at that moment, so they have to be added before the
 * elements that use them are read. Selectors with several parts are checked against m_open, the
 * elements around the one being read.
 */
#include "engine/vectorize/read/LitSvgStyles.h"

#include "engine/vectorize/read/LitSvgGeometry.h"

#include <QColor>
#include <QFont>
#include <QFontInfo>
#include <QRegularExpression>

#include <algorithm>
#include <array>
#include <cmath>
#include <set>
#include <tuple>
#include <utility>

namespace {

/// A keyword or "#aarrggbb", as the toolkit reads them.
std::optional<CLitColor> ParseNamedColor(const QString& name) {
    const QColor color(name);
    if (!color.isValid()) return {};
    return CLitColor(std::uint8_t(color.red()), std::uint8_t(color.green()),
                     std::uint8_t(color.blue()), std::uint8_t(color.alpha()));
}

/// With or without two digits for the opacity at the end, or with one digit for two.
std::optional<CLitColor> ParseHexColor(QString digits) {
    // Each digit is doubled, "f80" to "ff8800". Going from the back keeps the places of the digits
    // that are still to be doubled.
    if (digits.size() == 3 || digits.size() == 4)
        for (qsizetype i = digits.size(); i-- > 0;)
            digits.insert(i, digits[i]);
    if (digits.size() == 6) digits += u"ff";
    // Other lengths, such as five digits, are no colour.
    if (digits.size() != 8) return {};
    // Style sheets put the opacity last, the toolkit wants it first: "ff880080" becomes
    // "#80ff8800".
    return ParseNamedColor(u'#' + digits.right(2) + digits.left(6));
}

// Values of plain attributes arrive in their own spelling, unlike those from ParseDeclarations, so
// case is ignored here.
bool IsCurrentColor(const QString& text) {
    return text.compare(u"currentcolor", Qt::CaseInsensitive) == 0;
}

// A number as it was written. What a percentage refers to is up to the caller, since it differs
// between colours and opacity.
struct ColorComponent {
    float m_value = 0;
    bool m_bPercent = false;
};

/// Numbers or percentages, up to the first that isn't one; those missing are 0. The fourth is the
/// opacity, up to 1.
std::array<ColorComponent, 4> ReadColorComponents(const QString& text) {
    // Each match has to start where the last one ended, so foreign text ends the reading. The "a"
    // among the separators skips the rest of "rgba(", as callers cut the text after "rgb" or
    // "hsl". "deg" is taken along so that the number after it is still reached.
    static const QRegularExpression number(
        QStringLiteral(R"(\G[\s,(/a]*([+-]?(?:\d+\.?\d*|\.\d+))(%|deg)?)"));
    std::array<ColorComponent, 4> components{{{}, {}, {}, {1}}};
    QRegularExpressionMatchIterator matches = number.globalMatch(text);
    for (ColorComponent& component : components) {
        if (!matches.hasNext()) break;
        const QRegularExpressionMatch match = matches.next();
        component = {match.captured(1).toFloat(), match.captured(2) == u'%'};
    }
    return components;
}

/// From 0 to 1, as a byte.
std::uint8_t ToColorByte(float share) {
    // The cast cuts off decimals, so adding a half rounds: 0.5 gives 127.5 + 0.5 = 128. Without
    // the clamp, values such as 1.2 wouldn't fit into a byte.
    return std::uint8_t(std::clamp(share, 0.0f, 1.0f) * 255 + 0.5f);
}

std::uint8_t ToAlpha(const ColorComponent& opacity) {
    return ToColorByte(opacity.m_bPercent ? opacity.m_value / 100 : opacity.m_value);
}

CLitColor ParseRgbComponents(const QString& text) {
    const auto [red, green, blue, opacity] = ReadColorComponents(text);
    // Plain numbers count up to 255, percentages up to 100: both "128" and "50%" give the byte
    // 128.
    const auto toByte = [](const ColorComponent& component) {
        return ToColorByte(component.m_value / (component.m_bPercent ? 100 : 255));
    };
    return {toByte(red), toByte(green), toByte(blue), ToAlpha(opacity)};
}

/// The hue in degrees, saturation and lightness in percent.
CLitColor ParseHslComponents(const QString& text) {
    const auto [hue, saturation, lightness, opacity] = ReadColorComponents(text);
    const float turn = hue.m_value / 360;
    // The hue is a circle, so whole turns are dropped: -90 degrees is -0.25 turns and becomes
    // 0.75, which is 270 degrees. The toolkit takes only shares from 0 to 1, hence the clamps.
    const QColor color =
        QColor::fromHslF(turn - std::floor(turn), std::clamp(saturation.m_value / 100, 0.0f, 1.0f),
                         std::clamp(lightness.m_value / 100, 0.0f, 1.0f));
    return {std::uint8_t(color.red()), std::uint8_t(color.green()), std::uint8_t(color.blue()),
            ToAlpha(opacity)};
}

/// A length that may be in percent of an em.
float ParseFontLength(const QString& text, float em) {
    // With an em of 16, "150%" gives 24.
    return text.endsWith(u'%') ? ReadSvgNumber(text) * em / 100 : ReadSvgLength(text, em);
}

/// A length or a word such as "large"; 0 for what is neither.
float ParseFontSize(const QString& text, float around) {
    // These words stand for fixed sizes, whatever the font around; only "smaller", "larger" and
    // relative lengths depend on it.
    constexpr std::pair<QStringView, float> sizes[] = {
        {u"xx-small", 9.0f}, {u"x-small", 10.0f}, {u"small", 13.0f},    {u"medium", 16.0f},
        {u"large", 18.0f},   {u"x-large", 24.0f}, {u"xx-large", 32.0f}, {u"xxx-large", 48.0f}};
    for (const auto& [word, size] : sizes)
        if (word == text) return size;
    if (text == u"smaller") return around / 1.2f;
    if (text == u"larger") return around * 1.2f;
    return ParseFontLength(text, around);
}

/// How far a "baseline-shift" raises letters: those of exponents by a share of the font around
/// them, others by their own lengths.
float ParseRaise(const QString& text, float around, float em) {
    // In text of size 20, "super" raises by 8, even if the raised letters themselves are smaller.
    if (text == u"super") return 0.4f * around;
    if (text == u"sub") return -0.2f * around;
    return ParseFontLength(text, em);
}

/// How high the line of that name lies above the base line of letters, in ems. It differs little
/// between fonts.
std::optional<float> FindBaseline(const QString& name) {
    constexpr std::pair<QStringView, float> heights[] = {
        {u"auto", 0.0f},         {u"alphabetic", 0.0f},        {u"middle", 0.26f},
        {u"central", 0.35f},     {u"mathematical", 0.45f},     {u"hanging", 0.72f},
        {u"before-edge", 0.9f},  {u"text-before-edge", 0.9f},  {u"text-top", 0.9f},
        {u"after-edge", -0.21f}, {u"text-after-edge", -0.21f}, {u"text-bottom", -0.21f},
        {u"ideographic", -0.21f}};
    for (const auto& [each, height] : heights)
        if (each == name) return height;
    // An unknown name gives nothing rather than 0, so that SetProperty can leave the former base
    // line alone.
    return {};
}

/// From 0 to 1; in percent, too.
float ParseShare(const QString& text, float otherwise) {
    // The fallback is divided by the unit because the result is multiplied by it: for a text in
    // percent, a fallback of 1 goes in as 100 and comes out as 1 again.
    const float unit = text.trimmed().endsWith(u'%') ? 0.01f : 1;
    return std::clamp(ReadSvgNumber(text, otherwise / unit) * unit, 0.0f, 1.0f);
}

float ParseOpacity(const QString& text) { return ParseShare(text, 1); }

/// The colour of the middle stop that is seen, as faint as the gradient is on the whole.
CLitColor GetFlatColor(const QGradientStops& stops) {
    // There has to be at least one stop, as the first is read unasked; AddGradient sees to that.
    // The offsets must not decrease, which ReadStops ensures.
    QList<QColor> seen;
    float opacity = 0;
    double former = 0;
    QColor before = stops.front().second;
    for (const auto& [offset, color] : stops) {
        if (color.alpha() > 0) seen << color;
        // Sums up the area below the line of opacity, piece by piece. From opaque at 0 to
        // transparent at 1 it is 1 * (1 + 0) / 2 = 0.5. Before the first stop its own opacity
        // holds, since "before" starts out as its colour.
        opacity += float(offset - former) * (before.alphaF() + color.alphaF()) / 2;
        former = offset;
        before = color;
    }
    // After the last stop its opacity goes on to the end.
    opacity += float(1 - former) * before.alphaF();
    // Of two seen stops this takes the second. If none is seen, the list gives a default colour,
    // which doesn't matter as the opacity is 0 then.
    const QColor middle = seen.value(seen.size() / 2);
    return {std::uint8_t(middle.red()), std::uint8_t(middle.green()), std::uint8_t(middle.blue()),
            ToColorByte(opacity)};
}

/// Of several families, the first that this computer has, or for which it knows another one.
QString ChooseFontFamily(const QString& list) {
    QStringList families;
    // Quotes are still there if the list comes from a plain attribute; ParseDeclarations has
    // removed them otherwise.
    for (QString family : list.split(u',', Qt::SkipEmptyParts))
        families << family.remove(u'"').remove(u'\'').trimmed();
    // A single family is returned without a look at the installed fonts, as there is nothing to
    // choose from.
    if (families.size() < 2) return families.join(QString());
    const auto getDrawn = [](const QString& family) { return QFontInfo(QFont(family)).family(); };
    // What the toolkit falls back to for a name it doesn't know. A family that leads to the same
    // font counts as unknown, unless it is that very font.
    const QString unknown = getDrawn(QStringLiteral("unknown family"));
    const auto known = std::ranges::find_if(families, [&](const QString& family) {
        const QString drawn = getDrawn(family);
        return drawn != unknown || drawn.compare(family, Qt::CaseInsensitive) == 0;
    });
    return known == families.end() ? families.front() : *known;
}

/// What "font" states at once: "italic bold 12px/1.5 arial". Nothing unless it has size and family.
std::map<QString, QString> SplitFont(const QString& font) {
    // A size in digits needs a unit, so that the weight in "700 12px arial" isn't mistaken for it.
    // A line height after a slash is skipped.
    static const QRegularExpression form(QStringLiteral(
        R"(^(.*?)\s*([\d.]+(?:%|[a-z]+)|(?:x+-)?(?:small|large)|medium|smaller|larger))"
        R"((?:\s*/\s*\S+)?\s+(.+)$)"));
    const QRegularExpressionMatch match = form.match(font);
    if (!match.hasMatch()) return {};
    const QStringList look = match.captured(1).split(u' ');
    const auto isSlant = [](const QString& word) {
        return word == u"italic" || word == u"oblique";
    };
    const auto isWeight = [](const QString& word) {
        return word.startsWith(u"bold") || word.toInt() > 0;
    };
    // What isn't named becomes "normal" instead of being left out, so that "font" also ends an
    // italic or bold look that the style had before.
    const auto find = [&](auto isMeant) {
        const auto word = std::ranges::find_if(look, isMeant);
        return word == look.end() ? QStringLiteral("normal") : *word;
    };
    return {{QStringLiteral("font-style"), find(isSlant)},
            {QStringLiteral("font-weight"), find(isWeight)},
            {QStringLiteral("font-size"), match.captured(2)},
            {QStringLiteral("font-family"), match.captured(3)}};
}

/// The id in "url(#id)".
QString ReadUrlReference(const QString& text) {
    // Empty if there is no "#", as in "none"; SetLink uses this to clear a link.
    static const QRegularExpression id(QStringLiteral(R"(#([^)'"]*))"));
    return id.match(text).captured(1);
}

QString RemoveComments(const QString& styleSheet) {
    QString rest;
    for (const QString& piece : styleSheet.split(QStringLiteral("*/")))
        rest += piece.left(piece.indexOf(QStringLiteral("/*")));
    return rest;
}

/// Whether the rules in a block count that begins like "@media print": not those for dark, small or
/// upright screens, those without colours or mouse, or for users who want less or more than others.
bool IsForBrightScreen(const QString& head) {
    static const QRegularExpression always(
        QStringLiteral(R"(^@(?:layer\b|supports\b(?! ?not\b)))"));
    static const QRegularExpression screen(QStringLiteral(R"(^(?:only )?(?:all\b|screen\b|\())"));
    static const QRegularExpression special(
        QStringLiteral(R"(\( ?(?:max-|monochrome\b)|(?:width|height|ratio) ?<|)"
                       R"(>=? ?(?:device-|aspect-)?(?:width|height|ratio)\b|hover ?: ?none\b|)"
                       R"(: ?(?:dark|active|more|less|high|reduce|portrait|coarse)\b)"));
    // The patterns above rely on lower case and single blanks.
    const QString block = head.simplified().toLower();
    // Other blocks with an "@", such as "@font-face" or "@keyframes", don't count.
    if (!block.startsWith(u"@media")) return block.contains(always);
    // One fitting query of the list is enough. "not" turns the result around: "not print" counts,
    // since "print" alone doesn't, while "not screen" doesn't.
    return std::ranges::any_of(block.sliced(6).split(u','), [](const QString& query) {
        QString asked = query.trimmed();
        const bool isNot = asked.startsWith(u"not ");
        if (isNot) asked.remove(0, 4);
        return (asked.contains(screen) && !asked.contains(special)) != isNot;
    });
}

} // namespace

// The "style" attribute is appended to the rules, so it replaces what they state, except for what
// they call important. Plain attributes come last and only fill gaps, as emplace keeps what is
// already there.
CLitSvgStyles::Declarations
CLitSvgStyles::CollectDeclarations(const QString& name,
                                   const QXmlStreamAttributes& attributes) const {
    Declarations found = ParseDeclarations(GetRuleDeclarations(name, attributes) + u';' +
                                           attributes.value("style").toString());
    for (const QXmlStreamAttribute& attribute : attributes)
        found.emplace(attribute.qualifiedName().toString(), attribute.value().toString());
    return found;
}

// The style comes in with the values the element starts from and is changed in place; properties
// that aren't stated stay as they are. The links may be null. The result tells whether the element
// is to be seen.
bool CLitSvgStyles::ReadStyle(const QString& name, const QXmlStreamAttributes& attributes,
                              CLitVectorStyle& style, LitSvgLinks* links) const {
    Declarations found = CollectDeclarations(name, attributes);
    // Of a clip path, another property says what is inside.
    if (!m_open.empty() && m_open.back().m_name == u"clippath")
        found[QStringLiteral("fill-rule")] = found[QStringLiteral("clip-rule")];
    // Taken before the loop, which may change the font size: "super" and "sub" refer to the font
    // around the element.
    const float around = style.GetFontSize();
    // The order of names matters: "font-size" comes before "stroke-dasharray" and "stroke-width",
    // so their lengths in ems use the new size.
    for (const auto& [property, value] : found) {
        SetProperty(property, value, style);
        if (links) SetLink(property, value, *links);
    }
    // Has to follow the loop, as SetLink stores the clip rule there, and replaces what "fill-rule"
    // has set.
    if (links && name == u"clippath") SetProperty(u"fill-rule", links->m_clipRule, style);
    // Added rather than set, so that an exponent of an exponent is raised from where the first one
    // lies.
    style.m_fRaise +=
        ParseRaise(found[QStringLiteral("baseline-shift")], around, style.GetFontSize());
    return found[QStringLiteral("display")] != u"none" &&
           found[QStringLiteral("visibility")] != u"hidden";
}

// The name has to be in lower case already, since AddRule stores the names of selectors that way
// and Has compares exactly.
CLitSvgStyles::Element::Element(const QString& name, const QXmlStreamAttributes& attributes)
    : m_name(name),
      m_id(attributes.value("id").toString()),
      m_classes(attributes.value("class").toString().split(u' ', Qt::SkipEmptyParts)) {}

// What the selector leaves out fits anything, so "*" fits every element. The element may have more
// classes than are asked for, but not fewer.
bool CLitSvgStyles::Element::Has(const Element& asked) const {
    return (asked.m_name.isEmpty() || asked.m_name == m_name) &&
           (asked.m_id.isEmpty() || asked.m_id == m_id) &&
           std::ranges::all_of(asked.m_classes,
                               [&](const QString& each) { return m_classes.contains(each); });
}

// The most specific one comes last, of equals the later one: of several that state the same, the
// last one counts.
QString CLitSvgStyles::GetRuleDeclarations(const QString& name,
                                           const QXmlStreamAttributes& attributes) const {
    if (m_rules.empty()) return {};
    const Element element(name, attributes);
    // The same keys under which AddRule files its rules; the empty one is for "*". They only
    // narrow the search, the full check follows below.
    QStringList keys{QString(), name};
    if (!element.m_id.isEmpty()) keys << u'#' + element.m_id;
    for (const QString& each : element.m_classes)
        keys << u'.' + each;
    // A class named twice would otherwise bring its rules in twice.
    keys.removeDuplicates();
    std::vector<const Rule*> found;
    for (const QString& key : keys)
        if (const auto rules = m_rules.find(key); rules != m_rules.end())
            for (const Rule& rule : rules->second)
                if (element.Has(rule.m_element) && IsInside(rule.m_around)) found.push_back(&rule);
    // Tuples compare from the left: one id outweighs any number of classes, one class any number
    // of names, and the order of reading decides only between equals.
    std::ranges::sort(found, {}, [](const Rule* rule) {
        return std::tuple(rule->m_specificity, rule->m_nOrder);
    });
    QStringList declarations;
    for (const Rule* const rule : found)
        declarations << rule->m_declarations;
    return declarations.join(u';');
}

bool CLitSvgStyles::IsInside(const std::vector<Surrounding>& around) const {
    if (around.empty()) return true;
    // Those of the open elements in which the rest of the selector may lie: the innermost alone, or
    // all up to one.
    const std::size_t count = m_open.size();
    // The place after the last open element stands for the element itself, which therefore must
    // not be in m_open yet.
    std::vector<bool> isMatch(count + 1);
    isMatch[count] = true;
    // Goes outwards through the selector, keeping all candidates instead of the nearest. For "svg
    // > g path" inside svg, g, g, both g fit at first; only the outer one lies directly in the
    // svg, and so the selector fits.
    for (const Surrounding& wanted : around) {
        std::vector<bool> isNext(count + 1);
        bool isAbove = false;
        for (std::size_t index = count; index-- > 0;) {
            // Once a match was passed on the way out, every element further out surrounds it.
            isAbove |= isMatch[index + 1];
            isNext[index] = (wanted.m_bParent ? isMatch[index + 1] : isAbove) &&
                            m_open[index].Has(wanted.m_element);
        }
        isMatch = std::move(isNext);
    }
    return std::ranges::find(isMatch, true) != isMatch.end();
}

CLitSvgStyles::Declarations CLitSvgStyles::ParseDeclarations(const QString& text) const {
    Declarations declarations;
    std::set<QString> important;
    for (QString piece : text.split(u';', Qt::SkipEmptyParts)) {
        // Ids of links keep their case, all else is lowered.
        if (const qsizetype link = piece.indexOf(u'#'); piece.contains(u"url(") && link >= 0)
            piece = piece.left(link).toLower() + piece.mid(link);
        else
            piece = piece.toLower();
        const bool isImportant = piece.contains(u"!important");
        // With colons turned into blanks, the first blank ends the name, however the colon was
        // spaced: "fill : red" gives "fill" and "red".
        piece = piece.replace(u':', u' ').remove(QStringLiteral("!important")).trimmed();
        const qsizetype blank = piece.indexOf(u' ');
        if (blank <= 0) continue;
        const QString name = piece.left(blank);
        const QString value = piece.mid(blank).remove(u'\'').remove(u'"').trimmed();
        // Skipping a colour that can't be read lets an earlier one stand: "fill:red;fill:#12345"
        // stays red.
        if (IsUnknownPaint(name, value)) continue;
        // "font" is taken apart at once, so that a later "font-size" replaces its size in the
        // usual way.
        for (const auto& [each, text] :
             name == u"font" ? SplitFont(value) : Declarations{{name, value}}) {
            // Only another important value replaces an important one:
            // "fill:red!important;fill:blue" stays red.
            if (!isImportant && important.contains(each)) continue;
            declarations[each] = text;
            if (isImportant) important.insert(each);
        }
    }
    return declarations;
}

bool CLitSvgStyles::IsUnknownPaint(const QString& name, const QString& value) const {
    if (name != u"fill" && name != u"stroke" && name != u"stop-color" && name != u"color")
        return false;
    // Words pass unchecked, since "none" or "inherit" are valid without being colours. Links pass
    // as well, as they may lead to something other than a known gradient.
    const bool isKeyword = !value.contains(u'(') && !value.contains(u'#');
    return !isKeyword && !value.startsWith(u"url") && !ParseColor(value);
}

void CLitSvgStyles::SetProperty(QStringView name, const QString& value,
                                CLitVectorStyle& style) const {
    // Lookups of properties that aren't stated give empty texts, which must not change anything.
    if (value.isEmpty()) return;
    if (name == u"color") {
        if (const auto color = ParseColor(value)) style.m_color = color;
    } else if (name == u"fill") {
        SetPaint(value, style.m_fillMode, style.m_fillColor);
    } else if (name == u"fill-rule") {
        style.m_fillRule = value == u"evenodd" ? LitFillRule::LIT_ODD : LitFillRule::LIT_NON_ZERO;
    } else if (name == u"stroke") {
        SetPaint(value, style.m_strokeMode, style.m_strokeColor);
    } else if (name == u"stroke-width") {
        style.m_strokeWidth = ReadSvgLength(value, style.GetFontSize(), 1);
    } else if (name == u"stroke-dasharray") {
        style.m_dash = LitMake<CLitDrawLineStippleStyle>();
        style.m_dash->m_vDashes = ReadSvgLengths(value, style.GetFontSize());
        // Drops negative lengths but keeps zeros: 4, -1, 0, 2 becomes 4, 0, 2.
        std::erase_if(style.m_dash->m_vDashes, [](float dash) { return dash < 0; });
        style.m_dash->m_bCustom = true;
    } else if (name == u"opacity") {
        // A piece of a text starts with the style of the text.
        style.m_opacity *= ParseOpacity(value);
    } else if (name == u"fill-opacity") {
        // This and the opacity of strokes replace the former value, whereas "opacity" is
        // multiplied: 0.5 within 0.5 gives 0.25.
        style.m_fillOpacity = ParseOpacity(value);
    } else if (name == u"stroke-opacity") {
        style.m_strokeOpacity = ParseOpacity(value);
    } else if (name == u"stroke-linecap") {
        style.m_strokeRoundEnds = value == u"round";
    } else if (name == u"paint-order") {
        // What isn't named comes after what is.
        const qsizetype fill = value.indexOf(u"fill"), stroke = value.indexOf(u"stroke");
        // "stroke" alone puts the stroke below, as does "stroke fill"; "fill stroke" and "normal"
        // don't.
        style.m_strokeBelowFill = stroke >= 0 && (fill < 0 || stroke < fill);
    } else if (name == u"font-size") {
        const float size = ParseFontSize(value, style.GetFontSize());
        // A size that can't be read comes as 0 and leaves the former one in place.
        if (size > 0) style.m_fontSize = size;
    } else if (name == u"font-family") {
        style.m_fontFamily = ChooseFontFamily(value);
    } else if (name == u"font-weight") {
        // Words that aren't numbers give 0 here, so "normal" and "lighter" end a bold look.
        style.m_bBold = value == u"bold" || value == u"bolder" || value.toInt() >= 600;
    } else if (name == u"font-style") {
        style.m_bItalic = value == u"italic" || value == u"oblique";
    } else if (name == u"alignment-baseline" || name == u"dominant-baseline") {
        // If both are stated, "dominant-baseline" wins, as ReadStyle passes it later.
        if (const auto baseline = FindBaseline(value)) style.m_fBaseline = *baseline;
    } else if (name == u"text-anchor") {
        if (value == u"start") style.m_textAnchor = LitTextAnchor::LIT_START;
        if (value == u"end") style.m_textAnchor = LitTextAnchor::LIT_END;
        if (value == u"middle") style.m_textAnchor = LitTextAnchor::LIT_MIDDLE;
    } else if (name == u"direction") {
        style.m_rightToLeft = value == u"rtl";
    }
}

void CLitSvgStyles::SetLink(QStringView name, const QString& value, LitSvgLinks& links) {
    // The links keep what they already hold.
    if (value == u"inherit") return;
    if (name == u"clip-path") links.m_clipPath = ReadUrlReference(value);
    if (name == u"mask") links.m_mask = ReadUrlReference(value);
    // A plain colour clears the id, so that a former link doesn't outlive it.
    if (name == u"fill")
        links.m_fill = value.startsWith(u"url") ? ReadUrlReference(value) : QString();
    if (name == u"clip-rule") links.m_clipRule = value;
    if (name == u"overflow") links.m_bOverflows = value == u"visible" || value == u"auto";
    // The one for all comes first, since declarations are sorted.
    if (name == u"marker") links.m_markers.fill(ReadUrlReference(value));
    if (name == u"marker-start") links.m_markers[0] = ReadUrlReference(value);
    if (name == u"marker-mid") links.m_markers[1] = ReadUrlReference(value);
    if (name == u"marker-end") links.m_markers[2] = ReadUrlReference(value);
}

// Mode and colour stay as they were if the text fits no case, such as "inherit" or a link to an
// unknown gradient. Modes other than a plain colour leave the colour untouched.
void CLitSvgStyles::SetPaint(const QString& text, std::optional<LitPaintMode>& mode,
                             std::optional<CLitColor>& color) const {
    const std::optional<CLitColor> read = ParseColor(text);
    // Fully transparent paint counts as none, including a gradient for which FindGradient finds no
    // stops.
    if (text.contains(u"none") || (read && read->m_nAlpha == 0)) {
        mode = LitPaintMode::LIT_NONE;
    } else if (IsCurrentColor(text)) {
        mode = LitPaintMode::LIT_CURRENT;
    } else if (text == u"context-fill") {
        mode = LitPaintMode::LIT_LINE_FILL;
    } else if (text == u"context-stroke") {
        mode = LitPaintMode::LIT_LINE_STROKE;
    } else if (read) {
        mode = LitPaintMode::LIT_COLOR;
        color = read;
    }
}

std::optional<CLitColor> CLitSvgStyles::ParseColor(const QString& text) const {
    const QString lower = text.toLower().trimmed();
    // Paper is bright.
    static const QRegularExpression light(
        QStringLiteral(R"(^light-dark\(((?:[^,(]|\([^)]*\))*),)"));
    if (const QRegularExpressionMatch match = light.match(lower); match.hasMatch())
        return ParseColor(match.captured(1));
    const qsizetype hash = lower.indexOf(u'#');
    // Asked before the colour functions, since an id may contain their names, as in "url(#rgb1)".
    if (lower.contains(u"url")) return FindGradient(ReadUrlReference(lower));
    if (const qsizetype place = lower.indexOf(u"rgb"); place >= 0)
        return ParseRgbComponents(lower.mid(place + 3));
    if (const qsizetype place = lower.indexOf(u"hsl"); place >= 0)
        return ParseHslComponents(lower.mid(place + 3));
    return hash < 0 ? ParseNamedColor(lower) : ParseHexColor(lower.mid(hash + 1));
}

void CLitSvgStyles::ParseStyleSheet(const QString& text) {
    // The beginnings of all blocks that are open, outermost first. In "@media print{a{fill:red}}"
    // the "a" is taken off at its closing bracket, and "@media print" is left to decide that the
    // rule doesn't count.
    QStringList heads;
    QString piece;
    // The last rule may lack its end.
    for (const QChar each : RemoveComments(text) + u'}') {
        if (each == u'{') {
            // Only what follows the last semicolon belongs to the block, which drops statements
            // such as "@import" before it.
            heads << std::exchange(piece, {}).section(u';', -1);
        } else if (each != u'}') {
            piece += each;
        } else {
            const QString declarations = std::exchange(piece, {});
            // A closing bracket too many, such as the one added above when the last rule is
            // complete, ends nothing.
            if (heads.isEmpty()) continue;
            const QStringList selectors = heads.takeLast().split(u',');
            if (!std::ranges::all_of(heads, IsForBrightScreen)) continue;
            // When an "@media screen" block closes, its own head arrives here as well; AddRule
            // turns it down for its "@".
            for (const QString& selector : selectors)
                AddRule(selector, declarations);
        }
    }
}

void CLitSvgStyles::AddRule(QString selector, const QString& declarations) {
    static const QRegularExpression simple(QStringLiteral(R"(\G(?:([.#]?)([^\s.#*]+)|\*))"));
    // States, attributes and neighbours aren't looked at.
    if (selector.contains(QRegularExpression(QStringLiteral(R"([:+~\[\]{}()@|])")))) return;
    // So "g>path" falls into the same three parts as "g > path".
    selector.replace(u'>', QStringLiteral(" > "));
    Rule rule{{}, {}, declarations, {}, m_nRules++};
    std::vector<Surrounding> parts;
    bool isParent = false;
    for (const QString& part : selector.simplified().split(u' ', Qt::SkipEmptyParts)) {
        if (part == u'>') {
            if (parts.empty() || isParent) return;
            isParent = true;
            continue;
        }
        // The mark belongs to the outer of the two parts and says that the next one lies directly
        // in it. It is reset for the parts to follow.
        if (!parts.empty()) parts.back().m_bParent = std::exchange(isParent, false);
        Element& element = parts.emplace_back().m_element;
        qsizetype end = 0;
        // Takes "path.a#b" apart into a name, a class and an id. "*" matches without setting
        // anything.
        for (const QRegularExpressionMatch& match : simple.globalMatch(part)) {
            end = match.capturedEnd();
            const QString kind = match.captured(1), name = match.captured(2);
            if (kind == u'#')
                element.m_id = name;
            else if (kind == u'.')
                element.m_classes << name;
            else
                element.m_name = name.toLower();
        }
        // A rest that doesn't fit, such as a lone dot, makes the whole selector invalid.
        if (end != part.size()) return;
        // Counts ids, classes and names over all parts: "svg g.a" gives 0, 1, 2.
        auto& [ids, classes, names] = rule.m_specificity;
        ids += int(!element.m_id.isEmpty());
        classes += int(element.m_classes.size());
        names += int(!element.m_name.isEmpty());
    }
    // Nothing may be missing after a ">".
    if (parts.empty() || isParent) return;
    rule.m_element = parts.back().m_element;
    // All parts but the last, turned around so that the nearest comes first, as IsInside expects.
    rule.m_around.assign(parts.rbegin() + 1, parts.rend());
    const Element& element = rule.m_element;
    // One key is enough, the most selective the selector has, because GetRuleDeclarations looks
    // under all keys of an element. It is a copy, so it outlasts the move of the rule below.
    const QString key = !element.m_id.isEmpty()        ? u'#' + element.m_id
                        : !element.m_classes.isEmpty() ? u'.' + element.m_classes.front()
                                                       : element.m_name;
    m_rules[key].push_back(std::move(rule));
}

void CLitSvgStyles::AddPaint(const QString& id, const Gradient& paint) {
    // Ids are kept in lower case because ParseColor lowers the links to them. Of several paints
    // with the same id, the first one stays.
    if (!id.isEmpty()) m_gradients.try_emplace(id.toLower(), paint);
}

std::optional<CLitColor> CLitSvgStyles::FindGradient(const QString& id) const {
    auto found = m_gradients.find(id);
    // Nothing, rather than a transparent colour, tells SetPaint to leave the paint as it was.
    if (found == m_gradients.end()) return {};
    // They may refer to each other in a circle.
    for (std::size_t step = 0; step < m_gradients.size() && found != m_gradients.end(); ++step) {
        // The nearest gradient with stops of its own decides. The count of gradients bounds the
        // steps, so "a" and "b" referring to each other end after two. An empty reference ends the
        // search, too, since AddPaint stores no empty id.
        if (found->second.m_color) return found->second.m_color;
        found = m_gradients.find(found->second.m_reference);
    }
    // Without stops, nothing is seen.
    return CLitColor(0, 0, 0, 0);
}

QGradientStops CLitSvgStyles::ReadStops(const std::vector<QXmlStreamAttributes>& stops) const {
    QGradientStops read;
    float former = 0;
    for (const QXmlStreamAttributes& stop : stops) {
        Declarations found = CollectDeclarations(QStringLiteral("stop"), stop);
        const QString text = found[QStringLiteral("stop-color")];
        const std::optional<CLitColor> color =
            text.isEmpty() || IsCurrentColor(text) ? CLitColor(0, 0, 0) : ParseColor(text);
        if (!color) continue;
        // An offset never falls behind the one before: 0.6 followed by 0.4 counts as 0.6 twice.
        former = std::max(former, ParseShare(stop.value("offset").toString(), 0));
        QColor shown(color->m_nRed, color->m_nGreen, color->m_nBlue, color->m_nAlpha);
        // The opacity of the colour and that of the stop multiply: 0.5 and 0.5 give 0.25.
        shown.setAlphaF(shown.alphaF() * ParseOpacity(found[QStringLiteral("stop-opacity")]));
        read.emplace_back(former, shown);
    }
    return read;
}

void CLitSvgStyles::AddGradient(const QXmlStreamAttributes& gradient, const QGradientStops& stops) {
    Gradient paint{{}, ReadSvgReference(gradient).toLower()};
    // Without stops the colour stays unset, which makes FindGradient follow the reference. As that
    // happens only on lookup, the gradient referred to may be added later than this one.
    if (!stops.isEmpty()) paint.m_color = GetFlatColor(stops);
    AddPaint(gradient.value("id").toString(), paint);
}
