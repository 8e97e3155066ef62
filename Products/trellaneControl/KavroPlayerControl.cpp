/*
 * Turns the C functions into jobs on the registry of players, which CLitCtrlThread runs, and their
 * outcomes into booleans. Creating a player starts that thread first; most other calls go through
 * the Send helper, which also notices when the last player is gone. The flag g_waitsForPlayers is
 * set by a creation and changes what callers are told: while it is set, several functions return
 * true for a call that was merely passed on. It is atomic because callers read it outside the jobs
 * that write it.
 */
#include "Products/trellaneControl/KavroPlayerControl.h"

#include "gui/player/LitPWProperties.h"
#include "Products/trellaneControl/LitCtrlFrame.h"
#include "Products/trellaneControl/LitCtrlInterface.h"
#include "Products/trellaneControl/LitCtrlThread.h"

#include <atomic>

// The functions that the host calls.

namespace {

using Done = CLitCtrlInterface::Done;

/// What the last settings said; players without settings follow it.
bool g_useGUIThread = false;
/// Since a player was created so, and while there is any player: calls wait for documents, and only
/// say that they were passed on.
std::atomic<bool> g_waitsForPlayers = false;

// Keeps null apart from an empty text: for settings, null means to follow the last ones, and empty
// means the defaults.
std::optional<QString> GetText(const wchar_t* text) {
    return text ? std::optional(QString::fromWCharArray(text)) : std::nullopt;
}

/// The edges may be given the wrong way round or be equal: an empty rectangle.
QRect GetPlace(int32_t left, int32_t top, int32_t right, int32_t bottom) {
    return {left, top, right - left, bottom - top};
}

template <class Call>
bool Send(Call call, bool anyTime = false) {
    return CLitCtrlThread::Instance().Send(
        [&call](CLitCtrlInterface& registry, const Done& done) {
            // Runs before the check below, as the call itself may create the first player or
            // delete the last one.
            const bool result = call(registry);
            // A host may also destroy its window without a word.
            if (!registry.HasLiveInstance()) g_waitsForPlayers = false;
            done(result);
        },
        anyTime);
}

template <class Call>
bool CreatePlayer(const wchar_t* settings, Call call) {
    // Has to succeed before anything is sent, since the creation is itself a job for this thread.
    if (!CLitCtrlThread::Instance().Start()) return false;
    return Send([&](CLitCtrlInterface& registry) {
        const std::optional<QString> text = GetText(settings);
        // With null, g_useGUIThread stays as the last settings left it. An empty text loads no
        // file, so the value comes from fresh properties.
        if (text) {
            LitValue<CLitPWProperties> properties;
            if (!text->isEmpty()) properties->LoadFromXmlFile(*text);
            g_useGUIThread = properties->GetUseGUIThread();
        }
        // Set before the player exists. If the creation fails and no other player is live, Send
        // clears it again.
        g_waitsForPlayers = g_useGUIThread;
        return call(registry, text);
    });
}

} // namespace

bool vrkCreateGUI(uintptr_t host, const wchar_t* settings) {
    return CreatePlayer(settings, [host](CLitCtrlInterface& registry, const auto& text) {
        return registry.CreateInstanceInClient(host, text);
    });
}

bool vrkCreateGUIRect(uintptr_t host, int32_t left, int32_t top, int32_t right, int32_t bottom,
                      const wchar_t* settings) {
    const QRect place = GetPlace(left, top, right, bottom);
    return CreatePlayer(settings, [host, place](CLitCtrlInterface& registry, const auto& text) {
        return registry.CreateInstance(host, place, text);
    });
}

bool vrkDeleteGUI(uintptr_t host) {
    // Read before the deletion: when the last player goes, Send clears the flag, and a call that
    // was passed on would look like a failure.
    const bool waits = g_waitsForPlayers;
    const bool deleted =
        Send([host](CLitCtrlInterface& registry) { return registry.DeleteInstance(host); }, true);
    return deleted || waits;
}

bool vrkMoveWindow(uintptr_t host, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    const QRect place = GetPlace(left, top, right, bottom);
    const bool moved =
        Send([&](CLitCtrlInterface& registry) { return registry.MoveInstance(host, place); }, true);
    // Read after the call, unlike in vrkDeleteGUI, so a flag that Send has just cleared for want
    // of players no longer turns a failure into true.
    return moved || g_waitsForPlayers;
}

bool vrkResize(uintptr_t host, int32_t width, int32_t height) {
    const bool resized = Send(
        [&](CLitCtrlInterface& registry) {
            return registry.ResizeInstance(host, {width, height});
        },
        true);
    return resized || g_waitsForPlayers;
}

bool vrkRefreshScene(uintptr_t host, int32_t mode) {
    const auto refresh = [host, mode = std::uint16_t(mode)](CLitCtrlInterface& registry) {
        return registry.RefreshInstance(host, mode);
    };
    // Without waiting players the caller gets the real result. Otherwise the job is posted and
    // true only says so; it holds its values by copy, because it may run after this function has
    // returned.
    if (!g_waitsForPlayers) return Send(refresh);
    CLitCtrlThread::Instance().Post(
        [refresh](CLitCtrlInterface& registry, const Done& done) { done(refresh(registry)); });
    return true;
}

bool vrkSetFileName(uintptr_t host, const wchar_t* path) {
    // Null and empty text are the same here, and both close the document.
    const QString text = GetText(path).value_or(QString());
    if (!g_waitsForPlayers)
        return Send([&](CLitCtrlInterface& registry) { return registry.OpenFile(host, text); });
    CLitCtrlThread& thread = CLitCtrlThread::Instance();
    // Asked out here, because inside the job the answer would concern the thread that runs it, not
    // the caller's.
    const bool isOnPlayerThread = thread.IsOwnThread();
    // Goes past the Send helper, which reports as soon as its call returns. Here `done` can be
    // handed on to OpenFile, so that the answer may come later.
    const bool opened = thread.Send([&](CLitCtrlInterface& registry, const Done& done) {
        const CLitCtrlFrame* const frame = registry.FindFrame(host);
        // The dialog or callback from which this call comes ends only after it.
        const bool isNested = isOnPlayerThread && frame && frame->IsInUse();
        const bool opens = registry.OpenFile(host, text, isNested ? Done() : done);
        // Answers at once when OpenFile got no `done` or refused the document; otherwise the
        // answer is left to OpenFile, to avoid giving it twice.
        if (isNested || !opens) done(opens);
    });
    // Draws the current viewport of the new document. After closing one with an empty text there
    // is nothing to draw.
    if (opened && !text.isEmpty())
        Send([host](CLitCtrlInterface& registry) { return registry.RefreshInstance(host, 1); });
    return opened;
}

bool vrkSetSelection(uintptr_t host, const wchar_t* selection) {
    const QString text = GetText(selection).value_or(QString());
    const bool selected =
        Send([&](CLitCtrlInterface& registry) { return registry.SelectByName(host, text); });
    return selected || g_waitsForPlayers;
}

// Returns the registry's own answer, whatever g_waitsForPlayers says.
bool vrkSetUseGUID(uintptr_t host, bool useGUID) {
    return Send([=](CLitCtrlInterface& registry) { return registry.SetUseGUID(host, useGUID); },
                true);
}

bool vrkRegisterCallback(uintptr_t host, int32_t event, vrkCallback callback, void* userData) {
    return Send(
        [=](CLitCtrlInterface& registry) {
            // The function and its user data are stored as one pair, so a later registration
            // replaces both together.
            return registry.RegisterCallback(host, event, {callback, userData});
        },
        true);
}
