#pragma once

#include "engine/commands/history/LitCommand.h"

#include "Fennix/object/LitRef.h"

#include <vector>

class CLitActorMesh;
class CLitAssyNode;
class CLitVornic;

/// Has parts that look the same share the geometry of the first of them, so that the document
/// stores it once. It is applied once and can't be undone.
class CLitCmdCompareAndCloneActors : public CLitCommand {
public:
    explicit CLitCmdCompareAndCloneActors(CLitVornic& core);
    ~CLitCmdCompareAndCloneActors() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdCompareAndCloneActors); }

    /// Of these nodes the meshes.
    void AddActors(const std::vector<CLitAssyNode*>& nodes);

    bool Apply() override;
    void Capture() override {}
    void SaveXml(const platform::XmlElement&) const override {}
    void LoadXml(const platform::XmlElement&, CLitObjGlobalServer*) override {}

private:
    void CleanGeometry() const;
    void ShareEqualGeometry() const;

    CLitVornic& m_core;
    std::vector<LitRef<CLitActorMesh>> m_actors;
};
