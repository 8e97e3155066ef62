#pragma once

#include <QStringView>

#include <vector>

class CLitActor;
class CLitVornic;
class QSizeF;

/// Names of the values that say where on the sheet the actor is, and how large: another sheet has
/// others.
std::vector<QStringView> LitGetSheetKeys(const CLitActor& actor);

/// The document's sheet has another size than the former one, which is in millimetres: what stands
/// on it keeps its share of it, at rest, in the animation and in all views but those of linked
/// documents, which stay linked. Photos and texts keep their proportions, and nothing comes to lie
/// beside the sheet.
void LitFitToSheet(CLitVornic& core, const QSizeF& former);
