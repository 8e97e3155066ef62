/*
 * Gives nodes of the converted assembly their colours and, as metadata, the custom properties of
 * CAD documents. Colours are set at once, whereas properties take two phases: AddMetaProperties
 * queues values in m_metaValues, and CreateMetaProperties turns the queue into definitions and
 * properties. The wait is needed because a definition has one type for its key, which has to suit
 * the values of all queued nodes. CreateMetaProperties therefore belongs after the last node has
 * been queued, and while those nodes still exist. The free functions decide which type a written
 * value fits and read it accordingly.
 */
#include "Products/cadhost/conversion/LitBkToVrk.h"

#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/values/LitWrittenDate.h"
#include "Products/cadhost/conversion/LitBodyConverter.h"
#include "Products/cadhost/conversion/LitNodeProperties.h"
#include "Products/cadhost/LitSmartVornic.h"

#include <QLocale>
#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <set>
#include <utility>

using namespace platform::cad;

namespace {

// Other signs than these become their codes, so that any text can name a property.
QString MakeKey(const QString& name) {
    QString key = QStringLiteral("Meta.");
    // Letters and digits count only within ASCII. "Part No" gives "Meta.Part0020No" and "Größe"
    // gives "Meta.Gr00f600dfe", with four hexadecimal digits for a replaced sign.
    for (const QChar sign : name)
        if (sign.unicode() < 128 && (sign.isLetterOrNumber() || QStringView(u"-._").contains(sign)))
            key += sign;
        else
            key += QStringLiteral("%1").arg(sign.unicode(), 4, 16, QChar(u'0'));
    return key;
}

// As programs or people write it, who may add a unit: "2.5 kg". Other digits behind it mean that it
// is something else, such as "3/4".
QRegularExpressionMatch MatchNumber(const QString& text) {
    // The first group is the number up to its last digit or exponent, the second is what follows
    // and may hold no digit. "2.5 kg" gives "2.5" and " kg"; "7.85 g/cm3" doesn't match because of
    // its last 3. With Unicode properties, \s also takes the no-break spaces that some locales put
    // between thousands.
    static const QRegularExpression form(
        QStringLiteral("^\\s*([-+]?[\\d.,\\s]*\\d(?:[eE][-+]?\\d+)?)(\\D*)$"),
        QRegularExpression::UseUnicodePropertiesOption);
    return form.match(text);
}

std::optional<double> ReadNumber(const QString& text) {
    // Without a match the captured text is empty, which neither conversion accepts, so the result
    // is nothing. The C notation is tried before the user's locale: "2.5" reads the same
    // everywhere, and "2,5" is read where the locale has a decimal comma.
    const QString number = MatchNumber(text).captured(1).simplified();
    bool isRead = false;
    double value = number.toDouble(&isRead);
    if (!isRead) value = QLocale().toDouble(number, &isRead);
    return isRead ? std::optional(value) : std::nullopt;
}

// A number is shown with a fixed count of decimals and without its unit. That says too little of
// 2.5 kg, and too much or something else of the article 4711 or 0815 and the revision 1.10.
bool AreTheirNumbersEnough(const std::set<QString>& texts) {
    // A zero before another digit, as in 0815, but not the one in 0.5.
    static const QRegularExpression article(QStringLiteral("^[-+]?0\\d"));
    bool hasDecimals = false;
    for (const QString& text : texts) {
        const QRegularExpressionMatch match = MatchNumber(text);
        const QString number = match.captured(1).simplified();
        const double value = ReadNumber(text).value_or(0);
        // A last zero says nothing of the value if the number stays the same without it: "1.10"
        // and "1.1" are equal, so showing a number would lose the zero. "10" becomes 1 and passes,
        // and a lone "0" passes because nothing readable is left of it.
        const bool hasLastZero = number.endsWith(u'0') && ReadNumber(number.chopped(1)) == value;
        if (hasLastZero || number.contains(article) || !match.captured(2).trimmed().isEmpty())
            return false;
        hasDecimals |= value != std::floor(value);
    }
    // Whole numbers alone, such as 4711, aren't enough and become texts. One fraction among them
    // suffices: "7" and "2.5" together stay numbers, provided that none of the texts was turned
    // down above.
    return hasDecimals;
}

QDate ReadDate(const QString& text) { return ReadWrittenDate(text, QLocale()).date(); }

// What its own type can't hold, such as "7.85 g/cm3" for a number, is kept as it was written.
QString GetTypeName(std::int32_t type, const QString& value) {
    // An empty value contradicts no type, so it keeps the one that the property was declared with.
    const bool isEmpty = value.trimmed().isEmpty();
    // Part numbers have more digits than a float keeps.
    if (type == CustomProperty::Number && (isEmpty || ReadNumber(value)))
        return QStringLiteral("Double");
    if (type == CustomProperty::Date && (isEmpty || ReadDate(value).isValid()))
        return QStringLiteral("Time");
    return type == CustomProperty::YesOrNo ? QStringLiteral("Bool") : QStringLiteral("String");
}

// False for a text that has no such value, and for types that aren't custom properties'.
bool SetValue(CLitProperty& property, const QString& text) {
    // The class of the property decides how the text is read, and that follows from its
    // definition, not from the type the value was queued with. A definition that became a text
    // thus takes a number just as it was written.
    if (auto* const string = dynamic_cast<CLitPropString*>(&property)) {
        string->SetValue(text);
    } else if (auto* const number = dynamic_cast<CLitPropNumerical<double>*>(&property)) {
        const std::optional<double> value = ReadNumber(text);
        // An unreadable text still sets 0 here, so a caller has to drop the property when the
        // result is false.
        number->SetValue(value.value_or(0));
        return value.has_value();
    } else if (auto* const flag = dynamic_cast<CLitProp<bool>*>(&property)) {
        // Anything but "yes", in whatever case, counts as no, an empty text included. Callers have
        // to sort out empty texts beforehand where they mean no answer.
        flag->SetValue(text.compare(u"yes", Qt::CaseInsensitive) == 0);
    } else if (auto* const time = dynamic_cast<CLitProp<QDateTime>*>(&property)) {
        const QDate date = ReadDate(text);
        time->SetValue(date.startOfDay());
        return date.isValid();
    } else {
        return false;
    }
    return true;
}

} // namespace

void CLitBkToVrk::SetNodeColors(const Component& component, bool isTop,
                                CLitKAssyGroup& node) const {
    const auto set = [&](const std::optional<Material>& given) {
        // A material with unknown values leaves the node as it is, so a later call overrides an
        // earlier one only with a colour that is known.
        const std::optional<Material> material = GetKnownMaterial(given);
        if (!material) return;
        const auto toByte = [](double value) {
            // The value is clamped before the cast, since a double beyond the range of a byte has
            // no defined conversion. Fractions are cut off: 0.5 gives 127.
            return std::uint8_t(std::clamp(value, 0.0, 1.0) * 255);
        };
        const auto color = LitMake<CLitPropColor>(u"Actor.Color");
        color->SetValue(
            {toByte(material->red), toByte(material->green), toByte(material->blue), 255});
        node.SetColor(color.get());
        const auto alpha = LitMake<CLitPropUChar>(u"Actor.Alpha");
        // Documents keep opacity, the CAD program transparency: 0.25 becomes 0.75 and is stored as
        // 191.
        alpha->SetValue(toByte(1 - material->transparency));
        node.SetAlpha(alpha.get());
        node.AddNeutralProperty(alpha->GetID());
        node.AddNeutralProperty(color->GetID());
    };
    // Colours of parts are in their geometry.
    const Document* const document = isTop ? m_task.m_pDocument : component.modelDocument();
    // The colour of the assembly document comes first and that of the component second, so that
    // what is set on the component wins over what its document says.
    if (document && document->type() == DocumentType::Assembly)
        set(document->material(MaterialOption::Node, {}));
    set(component.material(MaterialOption::Node, {}));
}

// Without a component the node stands for the exported document itself, whose active configuration
// then counts. Values are only queued here, so nothing shows on the node before
// CreateMetaProperties.
void CLitBkToVrk::AddMetaProperties(const Component* component, CLitKAssyGroup& node) {
    if (!m_task.m_options.m_bImportMetas) return;
    // Of a lightweight component only the names are known.
    const Document* const document = component ? component->modelDocument() : m_task.m_pDocument;
    if (document) AddCustomProperties(*document, {}, node);

    QString configuration;
    if (component)
        configuration = component->configurationName();
    else if (const auto* const active = document ? document->activeConfiguration() : nullptr)
        configuration = active->name();
    if (!configuration.isEmpty()) {
        // The document's general properties were queued above; those of the configuration come in
        // addition and don't replace them, as their keys differ.
        if (document) AddCustomProperties(*document, configuration, node);
        AddMetaProperty(QStringLiteral("Meta.BKConfig"), QStringLiteral("BK Configuration"),
                        CustomProperty::Text, configuration, node);
    }
    const QString instance = component ? component->ownName() : QString();
    // The empty name also covers the missing component, so this test has to stand before the one
    // that dereferences it.
    if (instance.isEmpty() || !IsOrdinary(*component)) return;
    // The common name is preferred; without one, the instance name has to do, less its number.
    const QString common = component->commonName();
    AddMetaProperty(QStringLiteral("Meta.BKComponentName"), QStringLiteral("BK Component Name"),
                    CustomProperty::Text, common.isEmpty() ? CutInstanceNumber(instance) : common,
                    node);
    AddMetaProperty(QStringLiteral("Meta.BKInstanceName"), QStringLiteral("BK Instance Name"),
                    CustomProperty::Text, instance, node);
}

void CLitBkToVrk::AddCustomProperties(const Document& document, const QString& configuration,
                                      CLitKAssyGroup& node) {
    const auto add = [&](const CustomProperty& property) {
        // An empty configuration stands for the document's general properties. The suffix keeps
        // both apart on one node: "Weight" gives the keys "Meta.Weight" and "Meta.Weight_cfg".
        const bool isDocuments = configuration.isEmpty();
        AddMetaProperty(MakeKey(property.name) + (isDocuments ? QString() : QStringLiteral("_cfg")),
                        property.name + (isDocuments ? QString() : QStringLiteral(" (config)")),
                        property.type, property.value, node);
    };
    constexpr int FIRST_WITH_FORMULAS = 15;
    // Below this major version of the host, properties are read one by one by name, and their
    // values are queued without being resolved.
    if (m_task.m_nHostMajorRevision < FIRST_WITH_FORMULAS) {
        for (const QString& name : document.customPropertyNames(configuration))
            if (const auto property = document.customProperty(configuration, name)) add(*property);
        return;
    }
    for (CustomProperty& property : document.customProperties(configuration)) {
        auto value = document.customPropertyValue(configuration, property.name, false);
        // The result still names what it is made from.
        if (value && value->resolved.contains(u'@'))
            value = document.customPropertyValue(configuration, property.name, true);
        // If there is no resolved value, or an empty one, the property keeps the value that came
        // with it.
        if (value && !value->resolved.isEmpty()) property.value = value->resolved;
        add(property);
    }
}

void CLitBkToVrk::AddMetaProperty(const QString& key, const QString& label, std::int32_t type,
                                  const QString& value, CLitKAssyGroup& node) {
    // The type is a first proposal from this value alone; CreateMetaProperties may still turn it
    // into a text. The node is held by a plain pointer, which doesn't keep it alive.
    m_metaValues.push_back({key, label, GetTypeName(type, value), value, &node});
}

void CLitBkToVrk::CreateMetaProperties() {
    // The queue is emptied first, even if there is no manager, so that a second call can't add the
    // same properties again.
    const std::vector<MetaValue> values = std::exchange(m_metaValues, {});
    CLitMetaPropertyManager* const manager = m_core->GetPropertyManager();
    if (!manager) return;
    // Parts may mean different things by a name, a revision 3 and a revision B: only texts hold
    // all.
    std::map<QString, QString> types;
    // The written numbers of a key, gathered over all nodes, because one of them can make the
    // whole key a text: "2.5" on one part and "2.50" on another give texts for both.
    std::map<QString, std::set<QString>> numbers;
    for (const MetaValue& value : values) {
        // Empty values have no say in the type. A key that has no others gets no entry in types.
        if (value.m_value.isEmpty()) continue;
        QString& type = types.try_emplace(value.m_key, value.m_type).first->second;
        // Once a key is a text it stays one: a later number or date differs from it and sets the
        // same type again.
        if (type != value.m_type) type = QStringLiteral("String");
        if (value.m_type == u"Double" && !value.m_value.trimmed().isEmpty())
            numbers[value.m_key].insert(value.m_value);
    }
    for (const auto& [key, texts] : numbers)
        if (!AreTheirNumbersEnough(texts)) types[key] = QStringLiteral("String");
    for (const auto& [key, label, ownType, value, node] : values) {
        // A definition that already exists keeps its label and type, whatever was found out above.
        // SetValue then has to read the values by that type.
        LitRef<CLitMetaPropertyDef> definition = manager->FindDefinition(key);
        if (!definition) {
            const auto type = types.find(key);
            definition = LitMake<CLitMetaPropertyDef>(key);
            definition->SetDefaultLabel(label);
            // Where all values of the key are empty, the type of the first one queued is used.
            definition->SetType(type == types.end() ? ownType : type->second);
            manager->AddDefinition(definition);
        }
        // An empty text is no answer to yes or no.
        if (value.isEmpty() && ownType != definition->GetType()) continue;
        const LitRef<CLitProperty> property = definition->CreateProperty();
        // A value that the definition's type can't hold is left out, instead of leaving a 0 on the
        // node.
        if (!property || !SetValue(*property, value)) continue;
        node->AddMetaProperty(property);
        node->SetNeutralValue(property.get());
    }
}
