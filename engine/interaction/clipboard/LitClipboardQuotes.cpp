#include "engine/interaction/clipboard/LitClipboardQuotes.h"

#include "engine/annotations/text/LitPlaceholders.h"
#include "engine/annotations/text/LitText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/tree/LitTextReference.h"
#include "Fennix/forms/LitXml.h"

#include <algorithm>
#include <functional>
#include <map>

void WriteQuotes(const CLitText& text, const platform::XmlElement& list) {
    const CLitVornic* const core = text.GetVornic();
    if (!core) return;
    const auto find = [core](const QString& target) {
        return core->GetObjGlobalServer()->FindModifiable(target);
    };
    const QString string = text.GetTextString();
    QStringView rest = string;
    for (qsizetype start; (start = rest.indexOf(LitTextReference::START)) >= 0;) {
        rest = rest.sliced(start);
        const auto reference = LitTextReference::Read(rest, find);
        if (!reference || !reference->m_pObject) {
            rest = rest.sliced(LitTextReference::START.size());
            continue;
        }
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

QString FillLostQuotes(const CLitText& text, const platform::XmlElement& list) {
    const CLitAObjGlobalServer& server = *text.GetVornic()->GetObjGlobalServer();
    // With its unit before the same without.
    std::map<QString, QString, std::greater<>> lost;
    for (const platform::XmlElement& quote : list)
        if (const QString reference = XmlGetAttribute(quote, "Reference");
            reference.startsWith(LitTextReference::START) &&
            !server.FindModifiable(XmlGetAttribute(quote, "Target")))
            lost[reference] = XmlGetAttribute(quote, "Text");

    QString filled;
    QStringView rest = text.GetTextString();
    for (qsizetype start; (start = rest.indexOf(LitTextReference::START)) >= 0;) {
        filled += rest.first(start);
        rest = rest.sliced(start);
        const auto quote = std::ranges::find_if(
            lost, [rest](const auto& entry) { return rest.startsWith(entry.first); });
        filled += quote == lost.end() ? LitTextReference::START.toString() : quote->second;
        rest =
            rest.sliced(quote == lost.end() ? LitTextReference::START.size() : quote->first.size());
    }
    filled += rest;
    return filled;
}
