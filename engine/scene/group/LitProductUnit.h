#pragma once

#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/object/LitRef.h"
#include "sgl/sglMatrix.h"

#include <map>

class CLitAssyGroup;
class CLitAssyNode;
class CLitKAssyGroup;
class CLitProperty;
class CLitUnitManagerPropSet;

/// Documents measure in units of their own. One that comes into another keeps its real size: its
/// group has the scale between the units, and remembers its own for what comes into it later.

/// In which the node's children are measured, in metres.
double LitGetLengthUnit(const CLitAssyNode& parent);
/// The length of that unit in the one of the document.
double LitGetUnitScale(const CLitAssyNode& parent);
/// For a new group, before anything comes into it.
void LitSetLengthUnit(CLitKAssyGroup& group, double metres);

/// The document has places, views and steps inside a linked product in the numbers that this has
/// had so far. The next version may come in another unit: it is turned into those numbers while it
/// is read.

/// For a group whose product is about to be read, in a unit of so many metres. The largest part has
/// that diagonal, 0 when nobody knows: if its number is still the same, only the name of the unit
/// was corrected.
void LitFollowNumbers(CLitKAssyGroup& group, double metres, double largest);
/// By which lengths in the file of the product around the node are multiplied. Those that this
/// product links keep their own numbers: they are placed by a group that is scaled instead.
double LitGetNumberScale(const CLitAssyNode& node);
/// For a group that such a file has for another product. Where it says neither a place nor a unit,
/// they were those of the file.
void LitKeepOwnNumbers(CLitKAssyGroup& group, double scale);
/// Where at rest the coordinates of that file are.
sglMatrixf LitGetContentPlace(const CLitKAssyGroup& group);

/// The same of the animation, which keeps its speed.

/// Frames of the document in one of the product that comes into the group.
double LitGetFrameScale(const CLitAssyNode& group);
/// For a new group, too.
void LitSetFrameScale(CLitKAssyGroup& group, double scale);
/// The document has got so many times the frames a second: for the groups below that stand for
/// other documents.
void LitScaleLinkedAnimations(const CLitAssyGroup& top, double factor);
/// For a group that has come from another one, of that scale.
void LitKeepAnimationSpeed(CLitKAssyGroup& group, double formerScale);

/// Numbers with a unit are in those of their document, which has one each for lengths, areas and
/// volumes. This turns numbers of one document into those of another.
class LitQuantityConversion {
public:
    LitQuantityConversion() = default;
    LitQuantityConversion(const CLitUnitManagerPropSet& from, const CLitUnitManagerPropSet& to);

    double GetLengthFactor() const { return m_dLength; }
    /// Times are frames.
    /// @{
    double GetFrameScale() const { return m_dFrame; }
    void SetFrameScale(double scale) { m_dFrame = scale; }
    /// @}
    /// Of LitGetNumberScale, for what the document has in the coordinates of that group; null for
    /// its top.
    double GetNumberScale(const CLitAssyNode* group = nullptr) const;
    /// The document is the product that the group stands for.
    void SetProduct(const CLitAssyGroup& group);
    /// One that says how large something is in the end, such as a measurement's.
    void ConvertSeen(CLitProperty& value) const { Convert(value, 1); }
    /// One in the coordinates of a part, whose shape was scaled by that factor. The place of the
    /// part makes up for the rest of what is between the units of length.
    void ConvertStored(CLitProperty& value, double scale = 1) const {
        Convert(value, scale / m_dLength);
    }

private:
    void Convert(CLitProperty& value, double scale) const;

    double m_dLength = 1, m_dArea = 1, m_dVolume = 1, m_dFrame = 1, m_dNumber = 1;
    /// How many products lie in each other, down to this one.
    int m_nDepth = 0;
};

/// What a document that joins another one means by its numbers, by those names of user properties
/// that mean something else there, and by its links to views.
struct LitDocumentTerms {
    /// Lets a value that is such a link lead to the document's own view. False for others.
    bool LeadToOwnView(CLitProperty* value) const;

    LitQuantityConversion m_quantities;
    std::map<QString, LitRef<CLitMetaPropertyDef>> m_otherDefinitions;
    std::map<QString, QString> m_viewLinks = {};
};
