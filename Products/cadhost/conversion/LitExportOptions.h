#pragma once

#include <cstdint>

class CLitIOManagerPropSet;

/// How a CAD document is converted. The defaults are those of an export that nobody has configured.
struct LitExportOptions {
    enum Refinement : std::uint32_t { RELATIVE = 0, ABSOLUTE = 1 };

    /// From and to the settings of a document; what these lack stays as it is.
    /// @{
    void LoadFrom(const CLitIOManagerPropSet& settings);
    void StoreIn(CLitIOManagerPropSet& settings) const;
    /// @}

    /// Identifiers of nodes: 0 random, 1 from their names, 2 the same with long names digested.
    std::uint32_t identifierType = 0;

    /// Tessellation
    /// @{
    std::uint32_t refinementType = RELATIVE;
    /// 0 by chordal error, 1 by normal deviation.
    std::uint32_t relativeRefinementFunction = 0;
    /// From 0, coarse, to 1, fine.
    float refinement = 0.5f;
    /// Millimetres.
    float chordalErrorValue = 0.1f;
    /// Degrees.
    float normalDeviationValue = 20;
    float edgeLengthValue = 1;
    bool useChordalError = true;
    bool useNormalDeviation = false;
    bool useEdgeLength = false;
    /// @}

    /// Objects
    /// @{
    /// One actor a part. Wins over importAsBodies.
    bool mergeFileInOneActor = false;
    /// One actor a body, else one a face.
    bool importAsBodies = true;
    bool importMassProperties = false;
    bool importPoints = false;
    bool importTextures = false;
    bool importCurves = false;
    /// Sheet bodies too.
    bool importFreeFaces = false;
    /// Hidden components and bodies too.
    bool importHidden = false;
    bool importPMIs = false;
    /// The triangles that the CAD program draws, else a tessellation within the tolerances.
    bool importGraphicData = true;
    /// Custom properties.
    bool importMetas = true;
    /// Node names keep the number of the instance.
    bool nodeInstanceName = true;
    /// @}

    /// Components become references to documents of their own, which another export writes.
    /// @{
    bool fullyShattered = false;
    /// The references are relative to the exported document, else plain file names.
    bool saveInSameFolder = true;
    /// @}
};
