/*
 * Takes the property key out of a caption of the form label (key) and finds choices by it,
 * ignoring case.
 */
#include "Fennix/property/LitPropertyCaption.h"

#include "Fennix/property/LitPropEnum.h"

// Labels may hold parentheses, and so may the keys of meta-properties.
QString GetCaptionKey(const QString& caption) {
    if (!caption.endsWith(u')')) return caption;
    const qsizetype meta = caption.indexOf(u"(meta.", 0, Qt::CaseInsensitive);
    // Without "(meta." the last parenthesis opens the key: "Size (mm) (Actor.Size)" gives
    // "Actor.Size". A meta key is taken from its start, so parentheses inside it survive.
    const qsizetype start = meta >= 0 ? meta : caption.lastIndexOf(u'(');
    return caption.mid(start + 1).chopped(1);
}

bool IsCaptionOf(const QString& caption, const QString& key) {
    return GetCaptionKey(caption).compare(key, Qt::CaseInsensitive) == 0;
}

std::uint32_t FindCaptionItem(const CLitPropEnum& choices, const QString& key) {
    std::uint32_t found = 0;
    for (auto item = choices.GetItems().begin(); item != choices.GetItems().end(); ++item)
        if (IsCaptionOf(item->label, key)) found = item.key();
    return found;
}
