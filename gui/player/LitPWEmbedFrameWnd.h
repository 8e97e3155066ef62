#pragma once

#include "engine/measurements/base/LitFormerSizes.h"
#include "gui/player/LitPWFrameWnd.h"

#include <QPointer>
#include <QStringList>

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

class QEventLoopLocker;
class QKeyEvent;
class QRect;
namespace platform {
class Embedding;
}

/// The player's frame inside a window of another program, which it leaves as it is: keys, styles
/// and the focus of the host stay the host's.
///
/// In a host that uses the same toolkit it can also be an ordinary child of one of its widgets.
class CLitPWEmbedFrameWnd : public CLitPWFrameWnd {
public:
    CLitPWEmbedFrameWnd();
    ~CLitPWEmbedFrameWnd() override;

    void Create() override;
    void OpenDocument(const QString& path) override;
    /// Like OpenDocument, but what is open stays when the link leads to nothing that can be read,
    /// or when the user would rather stay with unsaved work. Where nobody has clicked or typed, a
    /// script that follows it asks nobody.
    void FollowLink(const QString& path, bool byUser = true);

    /// Somebody has clicked or typed in the frame since the document was opened, and it has unsaved
    /// work. Otherwise nobody would answer a question.
    bool HasUserWork() const { return m_bHasUser && HasUnsavedWork(); }

    /// The host has saved everything in this file, too. Who goes on there next loses nothing.
    void OnCopySaved(const QString& path);

    /// Shows the frame in a window of the host, at this place in its pixels. False when there is no
    /// such window.
    bool Embed(std::uintptr_t hostWindow, const QRect& place);
    bool IsEmbedded() const;
    /// Takes the frame's own windows from the screen, but for those that somebody waits for, until
    /// WakeWindows.
    void RestWindows();
    void WakeWindows();
    /// In the pixels of the host's window.
    void SetPlace(const QRect& place);
    /// Leaves the host's window at once, so that the host may destroy it. Questions still come
    /// where the frame was.
    void Detach();
    /// Leaves the host's window, and deletes the frame once nothing is at work in it any more. For
    /// frames on the heap that nobody owns.
    void Retire();
    /// The same, but whoever has unsaved work in the frame is offered to save it first. The host
    /// doesn't wait for the answer, and only ends after it.
    void RetireWithOffer();
    /// One of those is still to be answered.
    static bool IsOfferOpen();
    /// Makes that offer alone, unless the frame is in a window again by then.
    void OfferLater();
    /// The host may have opened the same file again meanwhile: that shows what was saved, too.
    void OnDocumentSaved(const QString& path) override;
    /// Deletes the retired frames that still wait; when the program ends.
    static void DeleteRetired();

protected:
    /// The number of the keys' resource.
    virtual int GetAccelerators() const { return 128; }
    void OnDocumentOpened() override;
    void OnPartsLoaded() override { TellOfFormerSizes(); }
    bool MayLeaveDocument() override { return m_bAsksNobody || OfferToSave(); }
    void OnWorkReplaced() override;
    bool MayReplaceAnimation() override;
    /// Asks whoever has unsaved work. What was given up then isn't asked about again, unless the
    /// user goes on with it.
    bool MayClose();
    /// Hosts that name a document want to see no other.
    bool IsDocumentKept() const override { return IsFollowingLink(); }
    /// Full screen stays where the host has put the frame.
    bool AskForFullScreen() override { return false; }
    /// In a small place those panes step aside that would leave the view less than it needs.
    void MakeRoomForView() override;
    void resizeEvent(QResizeEvent* event) override;
    /// Panes that float, and messages about the document, go and come with the frame.
    /// @{
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    /// @}
    /// What no pane has used isn't for the windows of the host, such as a dialog that Escape
    /// closes.
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    /// Keys of commands work while the focus is in the frame, and nowhere else.
    /// @{
    bool TakesAccelerator(QObject& receiver, QKeyEvent& event);
    bool RunAccelerator(const QKeyEvent& event);
    /// @}
    void TakeKeyboard();
    /// After a look at a dialog or another program, people go on in the view in which they were. It
    /// is no widget: by itself, a page would go on with the first one of its first player.
    void KeepPlace();
    /// These keys do something to the model, whatever the host's menus use them for.
    bool IsKeyOfModel(const QObject& receiver, const QKeyEvent& key) const;
    /// Whoever reads a wrong number is told once, and can't do anything about it: the host goes on
    /// meanwhile.
    void TellOfFormerSizes();
    /// The host has saved all of the work there, and nobody has gone on since.
    bool IsCopy(const QString& path) const;
    void DeleteWhenIdle();
    /// Nothing is at work in the frame, nor below it in the host.
    bool IsIdle() const;
    void PrepareOffer();
    void OfferWhenIdle();
    void EndOffer();

    std::unique_ptr<platform::Embedding> m_embedding;
    /// Has clicked or typed in the frame since the document was opened.
    bool m_bHasUser = false;
    /// The desktop logs the user off, who has been asked before; the host still closes its windows.
    bool m_bDesktopEnds = false;
    /// By document.
    std::map<QString, LitToldSizes> m_toldSizes;
    QPointer<QWidget> m_sizesMessage;
    /// The readings in it.
    QStringList m_formerSizes;
    /// Nobody saw the frame when its document or parts of it were read.
    bool m_bTellsWhenShown = false;
    std::vector<QPointer<QWidget>> m_restingWindows;
    /// Has all of the work, until somebody clicks or types again.
    QString m_copy;
    /// The user was in the view that goes with its document.
    bool m_bHadKeyboard = false;
    bool m_bAsksNobody = false;
    /// The user can't come back to the frame, and has work in it.
    bool m_bOffersToSave = false;
    std::unique_ptr<QEventLoopLocker> m_hostStays;
    bool m_bPanesAside = false;
    bool m_bAskingReceiver = false;
    /// The next key belongs to a text.
    bool m_bKeyIsTyped = false;
};
