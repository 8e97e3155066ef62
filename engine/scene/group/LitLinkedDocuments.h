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
