/*
 * Finds, by a property's key, the set of pictures for an enumeration's items and makes their
 * icons. Find returns an entry of a fixed table with the set's name and size, and GetIcon joins
 * that name and an item's value into the name of an icon. HasLinePatterns is a separate lookup
 * that only says whether a key belongs to the enumerations with line patterns.
 */
#include "gui/panels/properties/rows/LitEnumPictures.h"

#include "gui/controls/frame/LitCommandIcon.h"

#include <map>
#include <set>

const LitEnumPictures* LitEnumPictures::Find(const QString& key) {
    constexpr QSize wide(30, 20), square(24, 24), small(16, 16);
    // Built on the first call and kept until the program ends, so the returned pointers stay
    // valid.
    static const std::map<QString, LitEnumPictures> s_pictures = {
        {"Actor.Env.Effect", {"effect", square}},
        {"ActorCurve.Extremity.Start", {"start", wide}},
        {"ActorCurve.Extremity.End", {"end", wide}},
        {"ActorCurve.Extremity.Leader", {"end", wide}},
        {"ActorCurve.Extremity.Leader.Simple", {"end", wide}},
        {"ActorCurve.Motif.Choice", {"motif", wide}},
        {"ActorCurve.Motif.BackLine.Choice", {"motif", wide}},
        {"Actor.PreSymbol", {"symbol", wide}},
        {"Actor.MiddleSymbol", {"symbol", wide}},
        {"Actor.PostSymbol", {"symbol", wide}},
        {"Viewport.Render.Lighting.Mode", {"lighting", square}},
        {"Actor.Rendering", {"rendering", small}},
        {"Text.Callout.ExponentQuantity", {"exponent", square}},
        {"Text.DrawAnchor", {"leader", wide}},
        {"Text.Bk", {"label", wide}},
        {"Widget.Shape", {"mask", wide}},
        {"VectorImage.Shape", {"frame", wide}},
        {"Widget.ShadowPredefType", {"shadow", wide}}};
    // The motifs of a line are numbered: "ActorCurve.Motif.Choice.3".
    const bool numbered = !key.isEmpty() && key.back().isDigit();
    // The last part is cut off, so ActorCurve.Motif.Choice.3 is found as ActorCurve.Motif.Choice
    // and gives the set motif at 30 by 20. Only the last character is tested, and the other keys
    // are looked up whole.
    const auto place = s_pictures.find(numbered ? key.section(u'.', 0, -2) : key);
    return place == s_pictures.end() ? nullptr : &place->second;
}

QIcon LitEnumPictures::GetIcon(std::uint32_t value) const {
    // The set motif and the value 3 give choices/motif-3.
    return GetNamedIcon(QStringLiteral("choices/%1-%2").arg(QLatin1String(m_pSet)).arg(value));
}

bool HasLinePatterns(const QString& key) {
    static const std::set<QString> s_keys = {"ActorCurve.Border.Type",
                                             "Text.Label.Line.Type",
                                             "ActorArrow.Border.Type",
                                             "Text.Attach.Line.Type",
                                             "Attach.Border.Type",
                                             "Axis.Type",
                                             "Actor.VectoVisibleLinesStipple",
                                             "Actor.VectoHiddenLinesStipple",
                                             "ActorCurve.Line.Type",
                                             "ActorCurve.Line.Type.Interface",
                                             "ActorCurve.BackLine.Type",
                                             "ActorCurve.BackLine.Type.Interface"};
    // Only whole keys match; a number at the end isn't cut off as in Find.
    return s_keys.contains(key);
}
