/*
 * Lets text that quotes other objects survive a paste into a document that lacks those objects. On
 * copying, WriteQuotes scans an actor's two quoting texts and lists each reference it can resolve,
 * together with what that reference shows at that moment. On pasting, FillLostQuotes takes this
 * list and puts the stored words in place of references whose targets aren't found. Both go
 * through the text from one reference start to the next, and both take it from the same helper, so
 * they agree on which texts quote.
 */
#include "engine/interaction/clipboard/LitClipboardQuotes.h"

#include "engine/annotations/text/LitPlaceholders.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/tree/LitTextReference.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"

#include <algorithm>
#include <functional>
#include <map>

/// Empty for what shows its text as it stands. Tool tips never do.
static QString GetQuotingString(const CLitActor& actor, QStringView key) {
    const LitRef<CLitProperty> value =
        actor.GetPropertyById(CLitPropIDServer::Instance().GetID(key));
    const auto* const string = dynamic_cast<const CLitPropString*>(value.get());
    // A missing property, or one that isn't a string, gives an empty text, in which neither caller
    // finds a reference.
    const bool quotes = string && (string->IsLinkedText() || key == LIT_QUOTING_TOOL_TIP);
    return quotes ? string->GetValue() : QString();
}

void WriteQuotes(const CLitActor& actor, const platform::XmlElement& list) {
    const CLitVornic* const core = actor.GetVornic();
    if (!core) return;
    const auto find = [core](const QString& target) {
        return core->GetObjGlobalServer()->FindModifiable(target);
    };
    // The line break between the two texts keeps the end of the first from being read together
    // with the start of the second.
    const QString strings = GetQuotingString(actor, LIT_QUOTING_TEXT) + u'\n' +
                            GetQuotingString(actor, LIT_QUOTING_TOOL_TIP);
    QStringView rest = strings;
    for (qsizetype start; (start = rest.indexOf(LitTextReference::START)) >= 0;) {
        rest = rest.sliced(start);
        const auto reference = LitTextReference::Read(rest, find);
        if (!reference || !reference->m_pObject) {
            // Steps over the start mark alone, so that a reference beginning right behind it is
            // still found and the loop always advances.
            rest = rest.sliced(LitTextReference::START.size());
            continue;
        }
        // A unit behind the reference is stored as part of it, so both are later replaced
        // together.
        const qsizetype length =
            reference->m_nLength + FindQuotedUnit(*core, *reference->m_pObject, reference->m_key,
                                                  rest.sliced(reference->m_nLength));
        const QString written = rest.first(length).toString();
        const platform::XmlElement element = XmlAppendElement(list, "Quote");
        XmlSetAttribute(element, "Target", reference->m_target.toString());
        XmlSetAttribute(element, "Reference", written);
        XmlSetAttribute(element, "Text", ExpandPlaceholders(core, nullptr, written));
        rest = rest.sliced(length);
    }
}

std::optional<QString> FillLostQuotes(const CLitActor& actor, QStringView key,
                                      const platform::XmlElement& list) {
    const CLitAObjGlobalServer& server = *actor.GetVornic()->GetObjGlobalServer();
    // With its unit before the same without.
    std::map<QString, QString, std::greater<>> lost;
    // The test for the start mark also keeps out empty references, which would match everywhere
    // and never move the loop below forward.
    for (const platform::XmlElement& quote : list)
        if (const QString reference = XmlGetAttribute(quote, "Reference");
            reference.startsWith(LitTextReference::START) &&
            !server.FindModifiable(XmlGetAttribute(quote, "Target")))
            lost[reference] = XmlGetAttribute(quote, "Text");

    QString filled;
    const QString string = GetQuotingString(actor, key);
    QStringView rest = string;
    for (qsizetype start; (start = rest.indexOf(LitTextReference::START)) >= 0;) {
        filled += rest.first(start);
        rest = rest.sliced(start);
        // The first match wins: with "$(P#L) mm" and "$(P#L)" both listed, the descending order
        // offers the longer one first, and the unit isn't left standing behind a text that already
        // has it.
        const auto quote = std::ranges::find_if(
            lost, [rest](const auto& entry) { return rest.startsWith(entry.first); });
        filled += quote == lost.end() ? LitTextReference::START.toString() : quote->second;
        rest =
            rest.sliced(quote == lost.end() ? LitTextReference::START.size() : quote->first.size());
    }
    // Inserted words aren't searched again, as the scan goes on behind the reference.
    filled += rest;
    return filled == string ? std::nullopt : std::optional(filled);
}
