#pragma once

#include <QString>

#include <cstdint>

class CLitKAssyGroup;
class CLitModifiable;

/// Values of the assembly tree's nodes, which the document is to store.
/// @{
/// The present value.
void StoreProperty(CLitModifiable& object, QStringView name);
/// The node gets a new identifier, too.
void NameNode(CLitKAssyGroup& node, const QString& name);
void SetTreeOrder(CLitKAssyGroup& node, std::uint32_t order);
/// @}

/// "Bracket-2" without the number of the instance.
QString CutInstanceNumber(const QString& name);
