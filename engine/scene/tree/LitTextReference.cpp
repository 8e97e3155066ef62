/*
 * Reads "$(target#key)" references and writes them anew for a text that moves into another
 * document. The reader tries one closing bracket after the other until the caller's look-up knows
 * the target, because names may hold brackets themselves. The rewriting loop calls it at each
 * start mark and copies everything between references unchanged.
 */
#include "engine/scene/tree/LitTextReference.h"

#include "engine/scene/tree/LitModifiable.h"

static std::optional<int> ReadLevel(QStringView target) {
    bool isNumber = false;
    const int level = target.toInt(&isNumber);
    return isNumber ? std::optional(level) : std::nullopt;
}

// Counts brackets: "$(a(1)#k) b" ends at 8. When they don't balance, as in "$(a(#k)", the first
// ")" is taken, here at 6.
qsizetype LitTextReference::FindEnd(QStringView text) {
    int open = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == u'(') ++open;
        if (text[i] == u')' && --open == 0) return i;
    }
    return text.indexOf(u')');
}

// The views in the result point into the text, which must outlive them.
std::optional<LitTextReference> LitTextReference::Read(QStringView text,
                                                       const LitFindTarget& find) {
    if (!text.startsWith(START)) return {};
    // Brackets in names may also come alone.
    constexpr int mostBrackets = 16;
    std::optional<LitTextReference> unnamed;
    qsizetype end = FindEnd(text);
    for (int bracket = 0; end >= 0 && bracket < mostBrackets; ++bracket) {
        const QStringView content = text.first(end).sliced(START.size());
        // The last "#" parts target and key, so a target may hold "#" but a key can't.
        if (const qsizetype mark = content.lastIndexOf(u'#'); mark >= 0) {
            LitTextReference reference{
                content.first(mark), content.sliced(mark + 1), end + 1, nullptr, {}};
            // The end has run into a later reference, so further brackets can't belong to this
            // one.
            if (reference.m_target.contains(START)) break;
            reference.m_pObject = find(reference.m_target.toString());
            if (reference.m_pObject) return reference;
            // Only the first try is kept for a target that names nothing. A number counts as a
            // level only then: an object called "2" comes before two levels.
            if (bracket == 0) {
                unnamed = reference;
                unnamed->m_nLevel = ReadLevel(reference.m_target);
            }
        }
        // After the balanced end the search starts over from the first ")", as a lone bracket in a
        // name may have put that end too far.
        end = text.indexOf(u')', bracket == 0 ? 0 : end + 1);
    }
    return unnamed;
}

QString LitMoveTextReferences(const QString& text, const LitFindTarget& find,
                              const std::function<QString(const QString& target)>& expect) {
    QString moved;
    QStringView rest = text;
    for (qsizetype start; (start = rest.indexOf(LitTextReference::START)) >= 0;) {
        moved += rest.first(start);
        rest = rest.sliced(start);
        const auto reference = LitTextReference::Read(rest, find);
        if (!reference) {
            // Passing over the mark alone keeps the loop moving and still finds references right
            // behind it.
            moved += LitTextReference::START;
            rest = rest.sliced(LitTextReference::START.size());
            continue;
        }
        // Levels are relative to the text's own object, so these are copied as they stand.
        if (reference->m_nLevel) {
            moved += rest.first(reference->m_nLength);
        } else {
            const QString target = reference->m_pObject ? reference->m_pObject->GetIdent()
                                                        : expect(reference->m_target.toString());
            // Both values go in with one call; with two, a "%2" inside the target would be
            // replaced as well.
            moved += QStringLiteral("$(%1#%2)").arg(target, reference->m_key.toString());
        }
        rest = rest.sliced(reference->m_nLength);
    }
    moved += rest;
    return moved;
}
