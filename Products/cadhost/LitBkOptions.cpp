/*
 * Copies the conversion options between an options record and the settings of a document. One
 * template lists the pairs of option and setting, and Load and Store walk that same list in
 * opposite directions, so a pair entered there is both read and written. Options that no pair
 * names don't reach the document.
 */
#include "Products/cadhost/LitBkOptions.h"

#include "engine/settings/document/LitIOManagerPropSet.h"

/// Calls the function with each option and the accessors of the setting that stands for it.
template <class Function>
static void ForEachSetting(Function function) {
    using O = LitBkOptions;
    using S = CLitIOManagerPropSet;
    // The members differ in type from call to call, so the function must be generic, like the
    // lambdas below. An option is tied to its setting by this list alone: a getter and setter of
    // different settings in one call would make Load and Store disagree.
    function(&O::m_nIdentifierType, &S::GetIOIdentifierType, &S::SetIOIdentifierType);
    function(&O::m_nRefinementType, &S::GetIORefinementType, &S::SetIORefinementType);
    function(&O::m_nRelativeRefinementFunction, &S::GetIORelativeRefinementFunction,
             &S::SetIORelativeRefinementFunction);
    function(&O::m_fRefinement, &S::GetIORefinement, &S::SetIORefinement);
    function(&O::m_fChordalErrorValue, &S::GetIOChordalErrorValue, &S::SetIOChordalErrorValue);
    function(&O::m_fNormalDeviationValue, &S::GetIONormalDeviationValue,
             &S::SetIONormalDeviationValue);
    function(&O::m_fEdgeLengthValue, &S::GetIOEdgeLengthValue, &S::SetIOEdgeLengthValue);
    function(&O::m_bSetChordalError, &S::GetIOSetChordalError, &S::SetIOSetChordalError);
    function(&O::m_bSetNormalDeviation, &S::GetIOSetNormalDeviation, &S::SetIOSetNormalDeviation);
    function(&O::m_bSetEdgeLength, &S::GetIOSetEdgeLength, &S::SetIOSetEdgeLength);
    function(&O::m_bMergeFileInOneActor, &S::GetIOMergeFileInOneActor,
             &S::SetIOMergeFileInOneActor);
    function(&O::m_bImportAsBodies, &S::GetIOImportAsBodies, &S::SetIOImportAsBodies);
    function(&O::m_bImportMassProperties, &S::GetIOImportMassProperties,
             &S::SetIOImportMassProperties);
    function(&O::m_bImportPoints, &S::GetIOImportPoints, &S::SetIOImportPoints);
    function(&O::m_bImportCurves, &S::GetIOImportCurves, &S::SetIOImportCurves);
    function(&O::m_bImportTextures, &S::GetIOImportTextures, &S::SetIOImportTextures);
    function(&O::m_bImportFreeFaces, &S::GetIOImportFreeFaces, &S::SetIOImportFreeFaces);
    function(&O::m_bImportNoShow, &S::GetIOImportNoShow, &S::SetIOImportNoShow);
    function(&O::m_bImportPMIs, &S::GetIOImportPMIs, &S::SetIOImportPMIs);
    function(&O::m_bImportGraphicData, &S::GetIOBKImportGraphicData, &S::SetIOBKImportGraphicData);
    function(&O::m_bImportMetas, &S::GetIOImportMetas, &S::SetIOImportMetas);
    function(&O::m_bNodeInstanceName, &S::GetIONodeInstanceName, &S::SetIONodeInstanceName);
}

void LitBkOptions::Load(const CLitIOManagerPropSet& settings) {
    // T is deduced from the member pointer, and the explicit conversion brings the getter's answer
    // to the type of the option. The setter goes unnamed because loading has no use for it.
    ForEachSetting([&]<class T>(T LitBkOptions::*option, auto get, auto) {
        this->*option = T((settings.*get)());
    });
    // A record that is loaded again would otherwise carry these over from the export before.
    m_bFullyShattered = false;
    m_bSaveInSameFolder = true;
    m_saveFolder.clear();
}

void LitBkOptions::Store(CLitIOManagerPropSet& settings) const {
    ForEachSetting([&](auto option, auto, auto set) { (settings.*set)(this->*option); });
}
