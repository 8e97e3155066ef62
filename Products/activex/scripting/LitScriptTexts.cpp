/*
 * Turns what a script passes, a text or a file name, into an XML document, and turns objects and
 * property sets into what scripts get back. An input that can't be read ends as an empty document,
 * so callers test its document element instead of an error code.
 */
#include "Products/activex/scripting/LitScriptTexts.h"

#include "engine/scene/group/LitDummy.h"
#include "engine/selection/LitSelection.h"
#include "Fennix/property/LitProperty.h"
#include "Fennix/property/LitPropertySet.h"
#include "Products/activex/scripting/LitVornicAPI.h"

#include <vector>

platform::XmlDocument ReadScriptText(const CLitVornicAPI& api, const QString& textOrName) {
    platform::XmlDocument document;
    // An XML element needs a '<', which Windows doesn't allow in file names, so this character
    // alone tells a text from a name.
    if (textOrName.contains(u'<'))
        return document.parse(textOrName) ? document : platform::XmlDocument();
    const QString path = api.FetchFile(textOrName);
    const bool isRead = !path.isEmpty() && document.load(path);
    return isRead ? document : platform::XmlDocument();
}

QString WritePropertyText(const CLitPropertySet& properties) {
    const LitRef<CLitPropertySet> copy(new CLitPropertySet(properties));
    std::vector<CLitProperty*> members;
    copy->GetProperties(members);
    for (CLitProperty* const member : members)
        member->SetSave(true);
    const platform::XmlDocument document;
    copy->WriteXml(document.root().appendElement(properties.GetClassName()));
    return document.toText();
}

void AddStandIn(CLitSelection& selection, CLitVornic& core, const QString& ident,
                const QString& name) {
    const auto dummy = LitMake<CLitDummy>(&core);
    dummy->SetName(ident);
    dummy->SetDisplayName(name);
    selection.Add(dummy.get());
}
