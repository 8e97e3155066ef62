/*
 * Keeps seven loading options as named properties in the inherited set, with no fields of their
 * own here. Each getter and setter pair shares one key and one property class and goes through the
 * two templates below, the constructor and the copying included.
 */
#include "engine/document/core/LitProjectPropSet.h"

#include "Fennix/property/LitPropNumerical.h"

namespace {

template <class Property>
typename Property::ValueType Get(const CLitPropertySet& set, QStringView key) {
    const auto* const property = set.Find<Property>(key);
    return property ? property->GetValue() : typename Property::ValueType();
}

template <class Property>
void Set(CLitPropertySet& set, QStringView key, typename Property::ValueType value) {
    // A property that is already in the set is changed in place; only a missing one is made.
    LitRef<Property> property(set.Find<Property>(key));
    if (!property) property = LitMake<Property>(key);
    property->SetValue(value);
    // A property made here has to be handed to the set, or it would vanish with the local
    // reference.
    set.SetProperty(property);
}

using Flag = CLitProp<bool>;
using Number = CLitPropNumerical<std::int32_t>;

constexpr QStringView PRODUCT = u"LODProduct";
constexpr QStringView VISIBLE_ONLY = u"LODVisibleActorsOnly";
constexpr QStringView SCENARIO = u"LODScenario";
constexpr QStringView VIEWS = u"LODViews";
constexpr QStringView ONE_LEVEL = u"LODOneLevelOnly";
constexpr QStringView ON_VISIBILITY = u"LODOnVisibility";
constexpr QStringView DETAIL = u"LODLevelOfDetailFunction";

} // namespace

// Writes each of the seven, so that a new set lacks none. Otherwise sub-assemblies and loading on
// visibility would start switched off, and the level would be 0, by size, instead of 1, low.
CLitProjectPropSet::CLitProjectPropSet() {
    SetLoadProduct(true);
    SetLoadVisibleActorsOnly(false);
    SetLoadScenario(false);
    SetLoadViews(false);
    SetLoadOneLevelOnly(false);
    SetLoadOnVisibility(true);
    SetLevelOfDetail(1);
}

// A setting that the other set lacks isn't skipped: the getter answers false or 0, which
// overwrites the value here. A level of 3 becomes 0 that way.
void CLitProjectPropSet::CopyProjectOptions(const CLitProjectPropSet& other) {
    SetLoadProduct(other.GetLoadProduct());
    SetLoadVisibleActorsOnly(other.GetLoadVisibleActorsOnly());
    SetLoadScenario(other.GetLoadScenario());
    SetLoadViews(other.GetLoadViews());
    SetLoadOneLevelOnly(other.GetLoadOneLevelOnly());
    SetLoadOnVisibility(other.GetLoadOnVisibility());
    SetLevelOfDetail(other.GetLevelOfDetail());
}

bool CLitProjectPropSet::GetLoadProduct() const { return Get<Flag>(*this, PRODUCT); }
void CLitProjectPropSet::SetLoadProduct(bool on) { Set<Flag>(*this, PRODUCT, on); }
bool CLitProjectPropSet::GetLoadVisibleActorsOnly() const { return Get<Flag>(*this, VISIBLE_ONLY); }
void CLitProjectPropSet::SetLoadVisibleActorsOnly(bool on) { Set<Flag>(*this, VISIBLE_ONLY, on); }
bool CLitProjectPropSet::GetLoadScenario() const { return Get<Flag>(*this, SCENARIO); }
void CLitProjectPropSet::SetLoadScenario(bool on) { Set<Flag>(*this, SCENARIO, on); }
bool CLitProjectPropSet::GetLoadViews() const { return Get<Flag>(*this, VIEWS); }
void CLitProjectPropSet::SetLoadViews(bool on) { Set<Flag>(*this, VIEWS, on); }
bool CLitProjectPropSet::GetLoadOneLevelOnly() const { return Get<Flag>(*this, ONE_LEVEL); }
void CLitProjectPropSet::SetLoadOneLevelOnly(bool on) { Set<Flag>(*this, ONE_LEVEL, on); }
bool CLitProjectPropSet::GetLoadOnVisibility() const { return Get<Flag>(*this, ON_VISIBILITY); }
void CLitProjectPropSet::SetLoadOnVisibility(bool on) { Set<Flag>(*this, ON_VISIBILITY, on); }
std::int32_t CLitProjectPropSet::GetLevelOfDetail() const { return Get<Number>(*this, DETAIL); }
void CLitProjectPropSet::SetLevelOfDetail(std::int32_t level) { Set<Number>(*this, DETAIL, level); }
