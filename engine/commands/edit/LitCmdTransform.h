#pragma once

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/geometry/math/LitLocation.h"

class CLitKAssyGroup;
class CLitVornic;

/// Moves objects; the handles of the selection follow.
class CLitCmdTransform : public CLitCmdChangePropertyMap {
public:
    explicit CLitCmdTransform(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdTransform); }

    struct Options {
        /// The objects stay; only their pivots move.
        bool m_bPivotOnly = false;
        /// In the world, before the move. It becomes the pivot of objects without a kinematic link.
        const CLitFrame* m_pPivot = nullptr;
        /// Of the new locations: 1 for a translation.
        unsigned m_nFlag = 0;
    };
    /// Those of a pivot, at right angles and without scale. They are mirrored where it is.
    static CLitFrame GetAxes(const CLitFrame& pivot);

    using Groups = std::vector<CLitKAssyGroup*>;
    /// Moves the objects by a matrix of the world, or by one of each object's own pivot.
    /// @{
    void SetFromWorldMatrix(const Groups& objects, const sglMatrixf& matrix,
                            const Options& options);
    void SetFromLocalMatrix(const Groups& objects, const sglMatrixf& matrix,
                            const Options& options);
    /// @}

    bool Apply() override;

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    CLitVornic* m_pVornic; // not owned
};
