/*
 * Pairs the number of a family with the name of a style and lets a list of such pairs be the value
 * of a property. Code that instantiates a property with this list must include this header first,
 * so that the form below is chosen over the general one.
 */
#pragma once

#include "Fennix/forms/LitValueForm.h"
#include "Fennix/object/LitList.h"

#include <QString>

#include <cstdint>

/// The style profile that objects of a family take by default.
class CLitPairFamilyGroupType : public CLitObject {
public:
    explicit CLitPairFamilyGroupType(std::int32_t groupType = 0, const QString& styleName = {})
        : m_nGroupType(groupType), m_strStyleName(styleName) {}

    // The caller gets a new object with the same number and name.
    CLitPairFamilyGroupType* Clone() const override { return new CLitPairFamilyGroupType(*this); }

    // Stands before the colon in the text form.
    std::int32_t m_nGroupType;
    // All that follows the first colon, or the whole piece where there is none.
    QString m_strStyleName;
};

using CLitFamilyStyleList = CLitList<CLitPairFamilyGroupType>;

/// A text, "3:Pipes;12:Valves;".
template <>
struct LitValueForm<CLitFamilyStyleList> : LitValueFormBase<CLitFamilyStyleList> {
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const CLitFamilyStyleList& list);
    // False if the element is missing; the list is then unchanged.
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                        CLitFamilyStyleList& list);
    static void SaveToRegistry(const CLitProperty& property, const platform::RegistryKey& key,
                               const CLitFamilyStyleList& list);
    static bool LoadFromRegistry(CLitProperty& property, const platform::RegistryKey& key,
                                 CLitFamilyStyleList& list);
    // Compares the text forms, so numbers, names and order must all agree.
    static bool IsEqual(const CLitFamilyStyleList& a, const CLitFamilyStyleList& b);
};
