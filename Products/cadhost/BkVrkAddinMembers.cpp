/*
 * Lists the add-in's members for calls by name: the callbacks, the two exports and one setter for
 * each option. The setters only store a value in m_options, and nothing happens until an export
 * copies it. MenuCallback and WriteVrk2 clear m_bFromConverter and so load the preferences over
 * these values; a program that wants its own must call SetFromConverter with 1 and then WriteVrk.
 */
#include "Products/cadhost/BkVrkAddin.h"

/// Stores a number in an option; flags are true when it isn't 0.
template <class Value, class Option>
static auto SetOption(Option LitBkOptions::*option) {
    // Holds the pointer to the member by value, so it can be called long after SetOption has
    // returned. Value is the type that the caller passes and is named explicitly; Option is
    // deduced from the member.
    return [option](CBkVrkAddin& addin, const Value& value) {
        addin.m_options.*option = Option(value);
    };
}

static const platform::MemberRegistrar<CBkVrkAddin>
    bkVrkAddinMembers([](platform::DispatchTable<CBkVrkAddin>& table) {
        using A = CBkVrkAddin;
        using O = LitBkOptions;
        using Long = std::int32_t;
        // Builds the help text from the name. Members whose help says something else are
        // registered directly on the table.
        const auto method = [&table](Long id, const char* name, auto function, auto... parameters) {
            table.method(id, name, function, parameters...)
                .help(QStringLiteral("method ") + QLatin1String(name));
        };
        table.method(1, "MenuCallback", &A::MenuCallback).help("method WriteVrkUI");
        table.method(2, "MenuEnable", &A::MenuEnable).help("method EnableMenu");
        method(3, "ToolbarCallback0", &A::ToolbarCallback0);
        method(4, "ToolbarEnable0", &A::ToolbarEnable0);
        method(5, "WriteVrk", &A::WriteVrk, "fileName");
        method(6, "WriteVrk2", &A::WriteVrk2, "fileName");

        // The option is auto because whole numbers and flags are members of different types, while
        // callers pass a 32-bit number for all of them.
        const auto set = [&](Long id, const char* name, auto option) {
            method(id, name, SetOption<Long>(option), "value");
        };
        // Takes float members only, so a flag or whole number registered here by mistake doesn't
        // compile.
        const auto setFloat = [&](Long id, const char* name, float O::*option) {
            method(id, name, SetOption<float>(option), "value");
        };
        set(7, "SetIOIdentType", &O::m_nIdentifierType);
        set(8, "SetIORefinementType", &O::m_nRefinementType);
        set(9, "SetIORelativeRefinementFunction", &O::m_nRelativeRefinementFunction);
        setFloat(10, "SetIORefinement", &O::m_fRefinement);
        setFloat(11, "SetIOChordalErrorValue", &O::m_fChordalErrorValue);
        setFloat(12, "SetIONormalDeviationValue", &O::m_fNormalDeviationValue);
        setFloat(13, "SetIOEdgeLengthValue", &O::m_fEdgeLengthValue);
        set(14, "SetIOSetChordalError", &O::m_bSetChordalError);
        set(15, "SetIOSetNormalDeviation", &O::m_bSetNormalDeviation);
        set(16, "SetIOSetEdgeLength", &O::m_bSetEdgeLength);
        set(17, "SetIOMergeFileInOneActor", &O::m_bMergeFileInOneActor);
        set(18, "SetIOImportAsBodies", &O::m_bImportAsBodies);
        set(19, "SetIOImportMassProperties", &O::m_bImportMassProperties);
        set(20, "SetIOImportPoints", &O::m_bImportPoints);
        set(21, "SetIOImportCurves", &O::m_bImportCurves);
        set(22, "SetIOImportFreeFaces", &O::m_bImportFreeFaces);
        set(23, "SetIOImportNoShow", &O::m_bImportNoShow);
        set(24, "SetIOImportPMIs", &O::m_bImportPMIs);
        set(25, "SetIOImportGraphicData", &O::m_bImportGraphicData);
        set(26, "SetIOImportMetas", &O::m_bImportMetas);
        set(27, "SetIOFullyShattered", &O::m_bFullyShattered);
        set(28, "SetSaveInSameFolder", &O::m_bSaveInSameFolder);
        // The one option that is a text, hence neither of the shorthands fits.
        method(29, "SetSaveFolder", SetOption<QString>(&O::m_saveFolder), "path");
        set(30, "SetFromConverter", &O::m_bFromConverter);
        // The numbers follow the order of the list, not the subject. A number identifies its
        // member, so a new member takes the next free one instead of shifting others.
        table.method(31, "MenuCallbackAbout", &A::MenuCallbackAbout).help("method About");
        set(32, "SetIONodeInstanceName", &O::m_bNodeInstanceName);
        set(33, "SetIOImportTextures", &O::m_bImportTextures);
    });
