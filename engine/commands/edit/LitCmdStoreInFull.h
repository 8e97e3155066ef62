#pragma once

#include "engine/commands/history/LitCommand.h"
#include "Fennix/object/LitRef.h"

#include <QSet>

#include <vector>

class CLitAssyGroup;
class CLitModifiable;
class CLitVornic;

/// Groups that stand for other documents no longer hold what these do: they are stored with their
/// content, not by reference. Undone together with the edit that has made the difference.
class CLitCmdStoreInFull : public CLitCommand {
public:
    explicit CLitCmdStoreInFull(const std::vector<CLitAssyGroup*>& groups);
    ~CLitCmdStoreInFull() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdStoreInFull); }

    bool Apply() override;
    bool Swap() override;
    void Capture() override {}
    void SaveXml(const platform::XmlElement&) const override {}
    void LoadXml(const platform::XmlElement&, CLitObjGlobalServer*) override {}

private:
    struct Reference;

    std::vector<Reference> m_references;
    bool m_bSwapped = false;
};

/// Every edit tells here what it has changed for good.
/// @{
/// The group has other children than before.
void LitNoteEditedContent(CLitAssyGroup& group);
/// The object has other values, or has gone.
void LitNoteEdited(const CLitModifiable& object);
/// A view, a selection group or a hot spot, by its name (CLitObject::GetName).
void LitNoteEdited(const CLitVornic* core, const QString& name);
/// @}
