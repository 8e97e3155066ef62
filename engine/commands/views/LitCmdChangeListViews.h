#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/document/core/LitForwardRef.h"
#include "Fennix/object/LitRef.h"

#include <map>
#include <vector>

class CLitBufferColor;
class CLitView;
class CLitViewportManager;
class QString;

/// Views as the document lists them.
using LitViewList = std::vector<LitRef<CLitView>>;

/// Adds views to the document's lists, takes them out, or puts one in the place of another. The
/// program's own views are left alone.
class CLitCmdChangeListViews : public CLitCommand {
public:
    explicit CLitCmdChangeListViews(CLitViewportManager* manager);
    ~CLitCmdChangeListViews() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeListViews); }

    void AddView(CLitView* view);
    void RemoveView(CLitView* view);
    /// In the same place. Without a picture the view gets one of what is shown now.
    void ReplaceView(CLitView* former, CLitView* view);
    void RenameView(CLitView* view, const QString& name);
    /// The new views get theirs.
    bool m_bMakeThumbnails = false;

    bool Apply() override;
    bool Swap() override;
    void Capture() override {}
    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    void Replace(CLitView* former, CLitView* view);

    CLitViewportManager* m_pManager; // not owned
    LitViewList m_added;
    LitViewList m_removed;
    /// By the new view.
    std::map<LitRef<CLitView>, LitRef<CLitView>> m_replaced;
    /// Where removed views stood.
    std::map<LitRef<CLitView>, std::size_t> m_places;
    /// The removed view that is still seen: it is the current one again when it comes back.
    LitRef<CLitView> m_shown;
    /// Drawn once for all.
    LitForwardRef<CLitBufferColor> m_picture;
    bool m_bViewsAdded = false;
};

/// Gives the document's views another order.
class CLitCmdChangeViewsOrder : public CLitCommand {
public:
    /// The present order, to be changed.
    explicit CLitCmdChangeViewsOrder(CLitViewportManager* manager);
    ~CLitCmdChangeViewsOrder() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeViewsOrder); }

    void SetOrder(const LitViewList& views);
    /// To the end without another one.
    void MoveViewBefore(CLitView* view, const CLitView* other);

    bool Apply() override;
    bool Swap() override;
    void Capture() override;
    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    CLitViewportManager* m_pManager; // not owned
    LitViewList m_order;
    LitViewList m_before;
    /// What the document remembered of the order.
    QStringList m_rememberedBefore;
    /// Those that were moved no longer await the views of a linked document. Holds what they had
    /// awaited while that is so.
    std::map<LitRef<CLitView>, QString> m_awaited;
    bool m_bSwapped = false;
};
