#include "engine/settings/batch/LitKBatchProperties.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "platform/Xml.h"

#include <QDir>

#include <algorithm>
#include <cmath>

namespace {

constexpr QStringView CAMERA_FRAME = u"FrameCam";

/// Its name alone; empty when the program's folder has none.
QString FindFirstVectorProfile() {
    const QString folder = CLitPreferences::GetInstance().GetPathFolderBin();
    if (folder.isEmpty()) return {};
    const QFileInfoList files =
        QDir(folder).entryInfoList({"*.vset", "*.vrkVectoSet"}, QDir::Files);
    return files.isEmpty() ? QString() : files.first().completeBaseName();
}

bool HaveSameView(const CLitCamera& a, const CLitCamera& b) {
    constexpr double TOLERANCE = 1e-5;
    return a.IsPerspective() == b.IsPerspective() &&
           a.GetFrame().IsNearTol(b.GetFrame(), TOLERANCE);
}

} // namespace

CLitFrame MakeLookAlongFrame(const sglVec3f& origin, const sglVec3f& direction) {
    constexpr float VERTICAL = 1e-7f;
    sglVec3f level{-direction.y, direction.x, 0};
    if (std::abs(level.x) < VERTICAL && std::abs(level.y) < VERTICAL)
        level = {0, direction.z > 0 ? 1.0f : -1.0f, 0};
    CLitFrame frame;
    frame.SetFromYAndZAxes(origin, level, direction);
    return frame;
}

void CLitKBatchProperties::SetDefaults() {
    Clear();
    CLitBatchProperties::SetDefaults();
    TakeProgramSettings();
    const auto camera = LitMake<CLitCamera>(nullptr, true);
    camera->SetFrame(MakeLookAlongFrame({0, 0, 0}, {1, 1, 1}));
    AddCamera(camera);
    SetIOProfileHighRes(LitMake<CLitImageManager>()->GetDefaultProfileName());
    SetIOProfileVecto(FindFirstVectorProfile());
    m_other->SetFromDocumentDefaults();
}

void CLitKBatchProperties::TakeProgramSettings() {
    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    SetIOImportBkConfigName(defaults.GetIOImportBKConfigName());
    SetIOFilterFeatures(defaults.GetIOFilterFeatures());
    SetIOFeaturesFilterPath(defaults.GetIOFeaturesFilterPath());
    SetIORefinement(defaults.GetIORefinement());
    SetHealing(defaults.GetIOHealing());
    SetIOCheckOriginalFileChange(preferences.GetIOChecksumVerification());
    SetIOMergeFileInOneActor(defaults.GetIOMergeFileInOneActor());
    SetIOMergeFileInOneFile(defaults.GetIOMergeFileInOneFile());
    SetIOImportAsBodies(defaults.GetIOImportAsBodies());
    SetIOImportMassProperties(defaults.GetIOImportMassProperties());
    SetIOImportPoints(defaults.GetIOImportPoints());
    SetIOImportTextures(defaults.GetIOImportTextures());
    SetIOImportPMIs(defaults.GetIOImportPMIs());
    SetIOImportPMIsOverrideColor(defaults.GetIOImportPMIsOverrideColor());
    SetIOImportPMIsOverriddenColor(defaults.GetIOImportPMIsOverriddenColor());
    SetIOImportCurves(defaults.GetIOImportCurves());
    SetIOImportFreeFaces(defaults.GetIOImportFreeFaces());
    SetIOImportNoShow(defaults.GetIOImportNoShow());
    SetIOImportNoPick(preferences.GetIOImportNoPick());
    SetIOImportGraphicData(defaults.GetIOImportGraphicData());
    SetIOImportViews(defaults.GetIOImportViews());
    SetIOReduceAccuracy(defaults.GetIOReduceAccuracy());
    SetIOReduceAccuracyValue(defaults.GetIOReduceAccuracyValue());
    SetIOWriteNormals(defaults.GetIOWriteNormals());
    SetIOWriteVrkGeomsWhenSaveVrkXml(true);
    SetIOWriteVrkGeomsInVrkXmlDirectory(true);
    SetIOCompressionBits(defaults.GetIOCompressionBits());
    SetIORefinementType(defaults.GetIORefinementType());
    SetIORelativeRefinementFunction(defaults.GetIORelativeRefinementFunction());
    SetIOSetChordalError(defaults.GetIOSetChordalError());
    SetIOSetNormalDeviation(defaults.GetIOSetNormalDeviation());
    SetIOSetEdgeLength(defaults.GetIOSetEdgeLength());
    SetIOChordalErrorValue(defaults.GetIOChordalErrorValue());
    SetIONormalDeviationValue(defaults.GetIONormalDeviationValue());
    SetIOEdgeLength(defaults.GetIOEdgeLengthValue());
    SetIOUseFlatMethod(defaults.GetIOUseFlatMethod());
    SetIOU3dQualityOutput(preferences.GetIOU3dQualityOutput());
    SetIOU3dScaleFactor(defaults.GetIOU3dScaleFactor());
    SetIOIdentifierType(defaults.GetIOIdentifierType());
    SetIOImportMetas(defaults.GetIOImportMetas());
    SetIOImportMetaDisciplines(defaults.GetIOImportMetaDisciplines());
    SetIOImportCoordinateSystem(defaults.GetIOImportCoordinateSystem());
    SetIO3dxmlImportOnlyLeafGeometries(defaults.GetIOdralithImportOnlyLeafGeometries());
    SetIOBKImportGraphicData(defaults.GetIOBKImportGraphicData());
    SetIOImportGeometriesAsTriangleStripSet(defaults.GetIOImportGeometriesAsTriangleStripSet());
    SetIOImportCurvesStayOnTop(defaults.GetIOImportCurvesStayOnTop());
    SetIOTK5ManageGeometryInCapture(defaults.GetIOTK5ManageGeometryInCapture());
    SetIONodeFeatureName(defaults.GetIONodeFeatureName());
    SetIONodeInstanceName(defaults.GetIONodeInstanceName());
    SetIOPDFTemplate(defaults.GetIOPDFTemplate());
    SetIOPDFPublishType(defaults.GetIOPDFPublishType());
    SetUpdateGeometryCheckIssuedFrom(defaults.GetUpdateCheckIssuedFrom());
    SetUpdateGeometryAllOccurences(defaults.GetUpdateAllOccurences());
    SetUpdateGeometryAddNewObjects(defaults.GetUpdateAddNewObjects());
    SetUpdateGeometryDeleteOldObjects(defaults.GetUpdateRemoveOldObjects());
    SetIOCheckTesselation(defaults.GetIOHealing());
    SetIOProERemoveRevisionNumber(preferences.GetIOProERemoveRevisionNumber());
    SetIOUseVrkView(defaults.GetIOUseVrkView());
    SetIOUseInternalVrkView(defaults.GetIOUseInternalVrkView());
    SetIOVrkViewFile(defaults.GetIOFileVrkView());
    SetSignature(defaults.GetSignature());
    SetSignaturePicturePath(defaults.GetSignaturePicturePath());
    SetAgreementText(defaults.GetAgreementText());
    SetAgreementMode(defaults.GetAgreementMode());
}

void CLitKBatchProperties::Clear() {
    CLitBatchProperties::Clear();
    ReleaseCameras();
}

void CLitKBatchProperties::AssignFrom(const CLitKBatchProperties& source) {
    if (&source == this) return;
    Assign(source);
    m_other->CLitPropertySet::Assign(*source.m_other);
    AddCameras(source.m_cameras);
}

bool CLitKBatchProperties::IsEqualTo(const CLitKBatchProperties& other) const {
    const auto isInOther = [&other](const LitRef<CLitCamera>& camera) {
        return std::ranges::any_of(other.m_cameras, [&camera](const LitRef<CLitCamera>& candidate) {
            return HaveSameView(*camera, *candidate);
        });
    };
    return m_cameras.size() == other.m_cameras.size() &&
           std::ranges::all_of(m_cameras, isInOther) &&
           m_other->CLitPropertySet::IsEqual(*other.m_other) && IsEqual(other);
}

void CLitKBatchProperties::AddCamera(const LitRef<CLitCamera>& camera) {
    if (camera) m_cameras.push_back(camera);
}

void CLitKBatchProperties::AddCameras(const Cameras& cameras) {
    for (const LitRef<CLitCamera>& camera : cameras)
        AddCamera(camera);
}

void CLitKBatchProperties::WriteOwnSections(const platform::XmlElement& root) const {
    m_other->CLitPropertySet::WriteXml(root.appendElement("Miscellaneous"));
}

void CLitKBatchProperties::WriteSections(const platform::XmlElement& root) const {
    CLitBatchProperties::WriteSections(root);
    WriteCameraList(root.child("GenerateImage"));
}

void CLitKBatchProperties::WriteCameraList(const platform::XmlElement& parent) const {
    const platform::XmlElement list = parent.appendElement("ListCameras");
    for (const LitRef<CLitCamera>& camera : m_cameras) {
        const platform::XmlElement element = list.appendElement("Camera");
        element.setAttribute("IsOrtho", camera->IsPerspective() ? "0" : "1");
        const auto frame = LitMake<CLitPropFrame>(CAMERA_FRAME);
        frame->SetValue(camera->GetFrame());
        frame->WriteXml(element);
    }
}

void CLitKBatchProperties::ReadSections(const platform::XmlElement& root) {
    CLitBatchProperties::ReadSections(root);
    if (const platform::XmlElement other = root.child("Miscellaneous"))
        m_other->CLitPropertySet::ReadXml(other);
    if (const platform::XmlElement image = root.child("GenerateImage"))
        ReadCameraList(image.child("ListCameras"));
}

void CLitKBatchProperties::ReadCameraList(const platform::XmlElement& list) {
    ReleaseCameras();
    for (const platform::XmlElement& element : list) {
        if (!element.isElement()) continue;
        const auto frame = LitMake<CLitPropFrame>(CAMERA_FRAME);
        frame->ReadXml(element);
        const auto camera = LitMake<CLitCamera>(nullptr, element.attribute("IsOrtho") != u"1");
        camera->SetFrame(frame->GetValue());
        AddCamera(camera);
    }
}
