#pragma once

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropLogFont.h"
#include "Fennix/property/LitPropVect.h"

#include <QImage>

#include <cmath>

/// Makes another valid value for any property, and gives it to objects as people and scripts do.
class ChangedValues {
public:
    /// Pictures that properties can name are written into the folder.
    explicit ChangedValues(const QString& folder)
        : m_picture(folder + QStringLiteral("/Other.png")),
          m_drawing(folder + QStringLiteral("/Other.svg")) {
        QImage image(32, 16, QImage::Format_RGB888);
        image.fill(Qt::darkGreen);
        image.save(m_picture);
        QFile drawing(m_drawing);
        if (drawing.open(QIODevice::WriteOnly))
            drawing.write(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 10">
<path d="M2 2h16v6h-16z" fill="#208040"/></svg>)");
    }

    /// Null when there is none, as for buttons and for choices of one.
    LitRef<CLitProperty> MakeOther(const CLitProperty& present) const {
        if (dynamic_cast<const CLitPropAction*>(&present)) return {};
        const LitRef<CLitProperty> value = LitClone(present);
        const bool changed =
            Change<CLitPropEnum>(*value, [](auto& choice) { return TakeNextItem(choice); }) ||
            Change<CLitPropEnumString>(*value, [](auto& choice) { return TakeNextItem(choice); }) ||
            Change<CLitPropPath>(*value,
                                 [this](auto& path) {
                                     const bool isDrawing =
                                         path.GetName().startsWith(u"VectorImage");
                                     path.SetValue(isDrawing ? m_drawing : m_picture);
                                     return true;
                                 }) ||
            Change<CLitProp<QString>>(*value,
                                      [](auto& text) {
                                          text.SetValue(text.GetValue() + QStringLiteral(" § & ü"));
                                          return true;
                                      }) ||
            Set<bool>(*value, [](bool on) { return !on; }) || ChangeNumber<std::uint8_t>(*value) ||
            ChangeNumber<std::int32_t>(*value) || ChangeNumber<std::uint32_t>(*value) ||
            ChangeNumber<CLitLong>(*value) || ChangeNumber<CLitULong>(*value) ||
            ChangeNumber<float>(*value) || ChangeNumber<double>(*value) ||
            Set<CLitColor>(*value,
                           [](CLitColor color) {
                               color.SetRGB(color.m_nRed ^ 0x61, color.m_nGreen ^ 0x52,
                                            color.m_nBlue ^ 0x43);
                               color.m_bDefined = true;
                               return color;
                           }) ||
            Set<sglVec3f>(*value,
                          [](const sglVec3f& place) {
                              return place * 1.25f + sglVec3f{1, 2, 3};
                          }) ||
            Set<CLitFrame>(*value,
                           [](CLitFrame frame) {
                               frame.Translate({3, 5, 7});
                               return frame;
                           }) ||
            Set<CLitLocation>(*value,
                              [](CLitLocation location) {
                                  location.Translate({3, 5, 7});
                                  return location;
                              }) ||
            Change<CLitPropAnchor>(*value,
                                   [](auto& property) {
                                       CLitAnchor3D anchor = property.GetValue();
                                       anchor.SetOrigin(anchor.GetOrigin() + sglVec3f{1, 2, 3});
                                       property.SetValue(anchor);
                                       return true;
                                   }) ||
            Set<CLitLink>(*value,
                          [](CLitLink link) {
                              link.m_strValue += QStringLiteral("http://localhost/other");
                              return link;
                          }) ||
            Set<CLitLogFont>(*value,
                             [](CLitLogFont font) {
                                 font.SetItalic(!font.m_Font.italic);
                                 font.SetPointSize(font.GetPointSize() + 3);
                                 return font;
                             }) ||
            Set<QDateTime>(*value, [](const QDateTime& date) {
                return date.isValid() ? date.addDays(40) : QDateTime(QDate(2021, 3, 4), QTime());
            });
        return changed ? value : nullptr;
    }

    /// For each saved property of the object that has another value.
    LitRef<CLitPropertySet> MakeOthers(const CLitModifiable& object) const {
        const auto others = LitMake<CLitPropertySet>();
        std::vector<CLitProperty*> values;
        const LitRef<CLitPropertySet> present = object.CreatePropertySet();
        present->GetProperties(values);
        for (const CLitProperty* const value : values)
            if (value->ShouldSave())
                if (const LitRef<CLitProperty> other = MakeOther(*value))
                    others->SetProperty(other);
        return others;
    }

    /// One step of the history, which changes what the map holds.
    static void Edit(CLitVornic& core, const CLitPropertyMap& values) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
        command->SetMap(values);
        core.GetCommandManager()->PushCommand(command);
        core.RedrawAll();
    }

private:
    template <class Property, class Function>
    static bool Change(CLitProperty& property, const Function& change) {
        auto* const own = dynamic_cast<Property*>(&property);
        return own && change(*own);
    }
    template <class T, class Function>
    static bool Set(CLitProperty& property, const Function& makeOther) {
        return Change<CLitProp<T>>(property, [&](CLitProp<T>& own) {
            own.SetValue(makeOther(own.GetValue()));
            return true;
        });
    }
    template <class Choice>
    static bool TakeNextItem(Choice& choice) {
        const auto& items = choice.GetItems();
        auto next = items.upperBound(choice.GetValue());
        for (qsizetype i = 0; i < items.size(); ++i, ++next) {
            if (next == items.end()) next = items.begin();
            if (!next->isSelectable || next.key() == choice.GetValue()) continue;
            choice.SetValue(next.key());
            return true;
        }
        return false;
    }
    /// A third of the way to the farther limit, if it has limits.
    template <class T>
    static bool ChangeNumber(CLitProperty& property) {
        if (dynamic_cast<CLitPropEnum*>(&property)) return false;
        return Set<T>(property, [&](const T& value) {
            const double present = double(value);
            double other = present == 0 ? 2 : present * 1.5;
            const auto* const number = dynamic_cast<const CLitPropNumerical<T>*>(&property);
            if (number && number->IsLimited() && number->GetMaximum() > number->GetMinimum()) {
                const double least = double(number->GetMinimum()),
                             most = double(number->GetMaximum());
                const double farther = most - present > present - least ? most : least;
                // Some numbers are unlimited but in name.
                if (std::fabs(farther) < 1e5) other = present + (farther - present) / 3;
            }
            if (!std::is_floating_point_v<T>)
                other = other > present ? std::ceil(other) : std::floor(other);
            return T(other);
        });
    }

    const QString m_picture, m_drawing;
};
