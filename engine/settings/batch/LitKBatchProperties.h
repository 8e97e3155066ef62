#pragma once

#include "engine/settings/batch/LitBatchProperties.h"
#include "engine/settings/batch/LitOtherPropset.h"
#include "engine/viewport/LitCamera.h"

/// A batch job with the cameras from which images are made and the settings for the documents. Its
/// defaults are the settings of the running program.
class CLitKBatchProperties : public CLitBatchProperties {
public:
    using Cameras = std::vector<LitRef<CLitCamera>>;

    /// With one camera. A new job has the plain defaults and none.
    void SetDefaults() override;
    /// The documents' settings stay.
    void Clear() override;

    /// The cameras are shared.
    void AssignFrom(const CLitKBatchProperties& source);
    /// The order of the cameras doesn't count.
    bool IsEqualTo(const CLitKBatchProperties& other) const;
    bool IsDifferentFrom(const CLitKBatchProperties& other) const { return !IsEqualTo(other); }

    const Cameras& GetCameras() const { return m_cameras; }
    /// Null is ignored.
    void AddCamera(const LitRef<CLitCamera>& camera);
    void AddCameras(const Cameras& cameras);
    void ReleaseCameras() { m_cameras.clear(); }

    CLitOtherPropset& GetOtherProperties() { return *m_other; }
    const CLitOtherPropset& GetOtherProperties() const { return *m_other; }

protected:
    void WriteSections(const platform::XmlElement& root) const override;
    void WriteOwnSections(const platform::XmlElement& root) const override;
    void ReadSections(const platform::XmlElement& root) override;

private:
    void TakeProgramSettings();
    void WriteCameraList(const platform::XmlElement& parent) const;
    void ReadCameraList(const platform::XmlElement& list);

    Cameras m_cameras;
    const LitRef<CLitOtherPropset> m_other = LitMake<CLitOtherPropset>();
};

/// With its Z axis along the direction and its Y axis level.
CLitFrame MakeLookAlongFrame(const sglVec3f& origin, const sglVec3f& direction);
