#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/object/LitRef.h"

#include <QSet>
#include <QString>
#include <QStringList>

#include <map>
#include <memory>
#include <set>
#include <vector>

class CLitActor;
class CLitCmdAddDefinitions;
class CLitKAssyGroup;
class CLitText;
class CLitViewport;
class CLitVornic;

// Annotations as the XML that travels on the clipboard.

/// The player pastes pictures only as files, as they are dropped, and of objects only these
/// pictures and the marks and measurements that it can make.
bool IsPastingRestricted();
bool IsPasteableClass(const QString& className);

/// Copies of the actors with their present values and without animation; empty when there is
/// nothing to write. `source` stands for their document, as long as it is open. In `folders` lie
/// files that go with the document otherwise.
QString WriteClipboardObjects(const std::vector<CLitActor*>& actors, const QString& source,
                              std::vector<std::shared_ptr<const void>>& folders);

/// The objects of such a text on their way into the document of a viewport.
class LitPastedObjects {
public:
    explicit LitPastedObjects(CLitViewport& viewport);
    ~LitPastedObjects();

    /// Creates the objects outside of the document, for which `target` stands. What comes from
    /// another one, as from another version of it, is left out if it is seen here already,
    /// unchanged and in the same place. False when the text gives no more.
    bool Load(const QString& xml, const QString& target);
    /// All were left out.
    bool AreKnown() const { return m_bKnown; }
    /// Some are of classes that the player doesn't paste.
    bool AreRefused() const { return !m_refused.isEmpty(); }
    /// The document has an object of the name that one of them was copied from.
    bool HasNameCollision() const { return !m_doubles.isEmpty(); }
    /// Adds them as one step of the history, as the copies of that number, and selects them.
    void Insert(int number);
    /// Measurements keep their numbers, also where their parts have other sizes or are missing, and
    /// labels their places. What was drawn on a missing panel isn't inserted.
    void TellOfChangedParts() const;

private:
    /// By anchor id: where the owners of the attached anchors stood when they were copied.
    using OwnerFrames = std::map<std::int32_t, CLitFrame>;
    struct Pasted {
        LitRef<CLitActor> m_actor;
        OwnerFrames m_ownerFrames;
        /// What a label showed when it was copied.
        QString m_shownText;
    };

    /// What the elements are attached to gets the names that it has here.
    void FindParts(const std::vector<platform::XmlElement>& elements);
    void LeaveOutKnown(std::vector<platform::XmlElement>& elements);
    void LeaveOutLostMarks(std::vector<platform::XmlElement>& elements);
    void KeepRealSizes(const platform::XmlElement& units);
    /// The parts that both documents have are as large in both, whatever their units say. Notes
    /// those, and groups, whose own coordinates are others by that factor.
    bool HasSameNumbers(float scale);
    void ScaleAttachedAnchors(CLitActor& actor) const;
    /// The files that the objects name are those that their document meant.
    void TakeMeantFiles(const platform::XmlElement& list);
    /// Where the sources' links lead to the same files from here, the copies have them, too.
    void KeepLinkNames(const std::vector<platform::XmlElement>& elements) const;
    void LoadPastedObject(const platform::XmlElement& element);
    OwnerFrames CollectAnchorFrames(const platform::XmlElement& element) const;
    void GiveNames(const std::vector<platform::XmlElement>& elements);
    /// Anchors whose owners this document lacks stay where they were. False when there are none.
    bool FreeLostAnchors(const Pasted& pasted) const;
    /// This is another version of the document that they come from: what has lost its part has a
    /// place here all the same.
    bool HasPartsOfSource() const;
    void PlaceAroundCenter(const std::vector<CLitText*>& texts) const;
    /// The whole label lies in the window.
    bool IsInSight(CLitText& text) const;
    void PlaceLabels(const std::vector<CLitText*>& texts) const;
    void MoveIntoWindow(CLitText& text) const;

    CLitViewport& m_viewport;
    CLitVornic& m_core;
    platform::XmlDocument m_document;
    CLitLoadContext m_context;
    /// Of the user properties that they have.
    LitRef<CLitCmdAddDefinitions> m_definitions;
    std::vector<Pasted> m_objects;
    std::set<const CLitKAssyGroup*> m_scaledParts;
    /// The names of inserted labels and measurements whose parts this document lacks, and of marks
    /// that were left out, as it lacks their panels.
    QStringList m_leftBehind;
    /// The names of the sources of those that the player doesn't paste.
    QSet<QString> m_refused;
    /// The names of those whose sources are here, too.
    QSet<QString> m_doubles;
    bool m_bOtherDocument = false;
    /// Their document's sheet has another size than this one's.
    bool m_bOtherSheet = false;
    bool m_bKnown = false;
};
