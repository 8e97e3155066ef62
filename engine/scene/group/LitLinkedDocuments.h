#pragma once

#include <vector>

class CLitAssyGroup;
class CLitAssyNode;
class CLitKAssyGroup;

/// Of groups that stand for other documents
/// @{
/// The node lies in one of them.
bool LitIsInLinkedDocument(const CLitAssyNode& node);
/// Those below that group, without those that came with another one of them.
std::vector<CLitKAssyGroup*> LitListLinkedDocuments(const CLitAssyGroup& top);
/// @}

/// A group that is stored with a copy of such a document has this element among its values at rest,
/// for what the document says of it. None of that is its own: the next version may say other.
inline constexpr char LIT_OF_PRODUCT[] = "OfProduct";
