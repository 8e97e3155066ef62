/*
 * Tests a text operand against a reference, or asks whether the file or target that it names
 * exists. Test branches by kind: existence first, then patterns, then containment, and last an
 * order that LitPassesComparison judges. For greater and less, numbers at the beginning of both
 * texts replace the order of the texts. The subclasses supply only the text of an operand and the
 * meaning of existence.
 */
#include "engine/selection/filters/LitOpText.h"

#include "engine/document/core/LitVornic.h"
#include "engine/selection/filters/LitOpValues.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/views/LitLinkTarget.h"
#include "Fennix/net/LitRemoteFile.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/values/LitTypedSigns.h"
#include "Fennix/values/LitWrittenNumber.h"

#include <QRegularExpression>

/// Only "*" is a joker; other characters keep their meaning in regular expressions.
static QString JokerToExpression(QString pattern) {
    // The anchors make the pattern cover the whole text: "AB*" becomes "^AB.*" and "*AB" becomes
    // ".*AB$". They are added before the replacement, while a star at either end can still be
    // seen.
    if (!pattern.startsWith(u'*')) pattern.prepend(u'^');
    if (!pattern.endsWith(u'*')) pattern.append(u'$');
    return pattern.replace(u'*', QStringLiteral(".*"));
}

namespace {

/// A text that begins with a number, with a point or a comma: "12.5 kg".
struct BeginningNumber {
    /// Empty without a number. One with parts has a number in each: 3.10 comes after 3.9.
    std::vector<double> m_parts;
    QString m_behind;
};

// With parts, "3.10 A" gives {3, 10} and "A" behind; without, "12.5 kg" gives {12.5} and "kg". A
// comma becomes a point only after the text behind has been cut off, so that text keeps its
// commas.
BeginningNumber ReadNumber(const QString& text, bool hasParts) {
    // The part number 12E5-001 has no exponent.
    static const QRegularExpression s_whole(
        QStringLiteral(R"(^\s*[-+]?(?:\d+(?:[.,]\d+)?|[.,]\d+)(?:[eE][-+]?\d+(?!\S))?)"));
    static const QRegularExpression s_inParts(QStringLiteral(R"(^\s*\d+(?:\.\d+)*)"));
    const QString plain = hasParts ? text : WithoutThousands(text);
    const auto found = (hasParts ? s_inParts : s_whole).match(plain);
    if (!found.hasMatch()) return {};
    QString number = found.captured();
    BeginningNumber read{{}, plain.mid(number.size()).trimmed()};
    for (const QString& part :
         hasParts ? number.split(u'.') : QStringList(number.replace(u',', u'.')))
        read.m_parts.push_back(part.toDouble());
    return read;
}

} // namespace

bool CLitOpText::IsExistenceTest() const {
    return GetKind() == LIT_OPERATOR_EXIST || GetKind() == LIT_OPERATOR_NOTEXIST;
}

bool CLitOpText::IsComplete() const {
    // An existence test has no use for a reference; the other kinds need both texts.
    return GetText(LIT_TESTED) && (IsExistenceTest() || GetText(LIT_REFERENCE));
}

bool CLitOpText::Test() const {
    assert(IsComplete());
    const LitOperatorKind kind = GetKind();
    if (IsExistenceTest()) {
        const QString& path = *GetText(LIT_TESTED);
        // An empty one neither exists nor is missing.
        return !path.isEmpty() && Exists(path) == (kind == LIT_OPERATOR_EXIST);
    }
    // The strict kinds compare the texts as they are written: signs aren't unified, and case
    // counts whatever the global setting says.
    const bool isStrict = kind == LIT_OPERATOR_STRICTEQUAL || kind == LIT_OPERATOR_STRICTDIFF;
    const auto read = [&](Operand index) {
        return isStrict ? *GetText(index) : WithUsualSigns(*GetText(index));
    };
    const QString value = read(LIT_TESTED), reference = read(LIT_REFERENCE);
    if (kind == LIT_OPERATOR_MATCH || kind == LIT_OPERATOR_JOKERMATCH)
        return Matches(value, reference);

    const Qt::CaseSensitivity sensitivity =
        g_bFilterCaseSensitive || isStrict ? Qt::CaseSensitive : Qt::CaseInsensitive;
    if (kind == LIT_OPERATOR_CONTAIN) return value.contains(reference, sensitivity);
    // This order is final for the equality kinds, so "10" and "10.0" aren't equal there, though
    // "10.0" passes SupEqual against "10" below.
    std::partial_ordering order = value.compare(reference, sensitivity) <=> 0;
    // Relies on the order of LitOperatorKind: the equality kinds come before Sup, and the kinds
    // for patterns, containment and existence have returned by now. If only one side begins with a
    // number, the order of the texts stands.
    if (kind >= LIT_OPERATOR_SUP) {
        // What has no value isn't below one.
        if (value.isEmpty() && !reference.isEmpty()) return false;
        const bool hasParts = GetOperand(LIT_REFERENCE)->GetName() == u"Actor.BomId";
        const BeginningNumber number = ReadNumber(value, hasParts);
        const BeginningNumber other = ReadNumber(reference, hasParts);
        if (!number.m_parts.empty() && !other.m_parts.empty()) {
            // Vectors compare part by part, and a shorter one comes first when it begins the
            // longer: {3, 9} < {3, 10} and {3} < {3, 1}.
            order = number.m_parts <=> other.m_parts;
            // 12.5 kg is as much as 12.5, but the item 10A comes after 10.
            const bool hasUnit = number.m_behind.isEmpty() != other.m_behind.isEmpty();
            // If just one side has something behind its number, the two stay equal, except with
            // parts: there "A" against nothing puts 10A after 10. If both have something, "12 kg"
            // comes before "12 m" by text.
            if (order == 0 && (hasParts || !hasUnit))
                order = number.m_behind.compare(other.m_behind, sensitivity) <=> 0;
        }
    }
    return LitPassesComparison(kind, order);
}

bool CLitOpText::Matches(const QString& value, const QString& reference) const {
    // The case setting is global and can change between two tests, so it is checked along with the
    // reference.
    if (!m_compiled || m_compiled->m_reference != reference ||
        m_compiled->m_bCaseSensitive != g_bFilterCaseSensitive) {
        const bool hasJokers = GetKind() == LIT_OPERATOR_JOKERMATCH;
        m_compiled = {reference, g_bFilterCaseSensitive,
                      LitRegExp(hasJokers ? JokerToExpression(reference) : reference,
                                g_bFilterCaseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive)};
    }
    return m_compiled->m_expression.Matches(value);
}

bool CLitOpString::Exists(const QString& text) const {
    // Without a document or its IO manager there are no folders to search, so the text is checked
    // as a URL.
    const CLitIOManager* const io = m_pDocument ? m_pDocument->GetIOManager() : nullptr;
    if (!io) return CheckURLExists(text);
    return !io->FindResourceFile(text).isEmpty() ||
           LitIsFound(*io, CLitURI(text), LIT_PATH_TEXTURE);
}

bool CLitOpLink::Exists(const QString& text) const {
    return m_pDocument ? LitHasTarget(*m_pDocument, CLitLink(text)) : CheckURLExists(text);
}

// Points into the operand's own value, so it mustn't be used after that operand is replaced. Null
// makes IsComplete false.
const QString* CLitOpString::GetText(Operand index) const {
    const auto* const property = GetValued<CLitProp<QString>>(index);
    return property ? &property->GetValue() : nullptr;
}

const QString* CLitOpLink::GetText(Operand index) const {
    const auto* const property = GetValued<CLitProp<CLitLink>>(index);
    return property ? &property->GetValue().m_strValue : nullptr;
}
