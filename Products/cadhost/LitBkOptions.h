#pragma once

#include <QString>

#include <cstdint>

class CLitIOManagerPropSet;

/// How a model of the CAD program is converted. Options without a comment are only recorded in the
/// document.
struct LitBkOptions {
    /// Not 0: the nodes get identifiers for documents.
    std::int32_t m_nIdentifierType = 0;

    /// Accuracy of the triangles
    /// @{
    /// 0 follows the size of the model, others the values below.
    std::int32_t m_nRefinementType = 0;
    std::int32_t m_nRelativeRefinementFunction = 0;
    /// 0 is coarse, 1 fine.
    float m_fRefinement = 0.5f;
    /// In millimetres.
    float m_fChordalErrorValue = 0.1f;
    /// In degrees.
    float m_fNormalDeviationValue = 20;
    float m_fEdgeLengthValue = 1;
    bool m_bSetChordalError = true;
    bool m_bSetNormalDeviation = false;
    bool m_bSetEdgeLength = false;
    /// The triangles that the program draws, instead of new ones.
    bool m_bImportGraphicData = true;
    /// @}

    /// A part becomes one actor; else one for each body, or for each face.
    /// @{
    bool m_bMergeFileInOneActor = false;
    bool m_bImportAsBodies = true;
    /// @}

    bool m_bImportMassProperties = false;
    bool m_bImportPoints = false;
    bool m_bImportCurves = false;
    /// Sheets too.
    bool m_bImportFreeFaces = false;
    /// Hidden components and bodies too.
    bool m_bImportNoShow = false;
    bool m_bImportPMIs = false;
    /// The program's custom properties.
    bool m_bImportMetas = true;
    /// Nodes keep the number of the instance in their names.
    bool m_bNodeInstanceName = true;
    bool m_bImportTextures = false;

    /// These are no settings of documents
    /// @{
    /// Components become references to documents of their own, which are not written.
    bool m_bFullyShattered = false;
    /// Such references are relative paths from the document to the folder of the component's model.
    bool m_bSaveInSameFolder = true;
    QString m_saveFolder;
    /// A converter program drives the export.
    bool m_bFromConverter = false;
    /// @}

    /// All but the last four; those are reset, except for m_bFromConverter.
    void Load(const CLitIOManagerPropSet& settings);
    void Store(CLitIOManagerPropSet& settings) const;
};
