#pragma once

class CLitVornic;
class QSizeF;

/// The document's sheet has another size than the former one, which is in millimetres: what stands
/// on it keeps its share of it, at rest, in the animation and in all views but those of linked
/// documents, which stay linked. Photos and texts keep their proportions, and nothing comes to lie
/// beside the sheet.
void LitFitToSheet(CLitVornic& core, const QSizeF& former);
