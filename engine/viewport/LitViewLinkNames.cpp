/*
 * Gives links to views a distinct name for each view that isn't built in, and takes the scheme off
 * a link.
 */
#include "engine/viewport/LitViewLinkNames.h"

#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"

#include <set>

std::vector<std::pair<CLitView*, QString>>
LitListViewLinkNames(const CLitViewportManager& manager) {
    std::vector<std::pair<CLitView*, QString>> names;
    // All plain names are claimed before any number is given. With "Front", "Front" and "Front
    // (2)", the third keeps its name and the second becomes "Front (3)".
    std::set<QString> taken;
    for (const LitRef<CLitView>& view : manager.GetViews())
        if (!view->m_bBuiltIn)
            names.emplace_back(view.get(), taken.insert(view->GetDisplayName()).second
                                               ? view->GetDisplayName()
                                               : QString());
    // An empty name marks a view still waiting for a number.
    for (auto& [view, name] : names)
        for (int number = 2; name.isEmpty(); ++number)
            if (const QString next =
                    QStringLiteral("%1 (%2)").arg(view->GetDisplayName(), QString::number(number));
                taken.insert(next).second)
                name = next;
    return names;
}

QString LitGetLinkedView(const QString& link) {
    for (const QStringView scheme : {u"view://", u"config://"})
        if (link.startsWith(scheme, Qt::CaseInsensitive)) return link.mid(scheme.size());
    return {};
}
