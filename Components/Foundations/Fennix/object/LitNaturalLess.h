#pragma once

#include <QStringView>

/// Order of texts for people: "Part9" comes before "Part10". The first number decides, where what
/// stands before it is the same; everything else is in the order of the characters. The case of A
/// to Z doesn't count.
bool NaturalLess(QStringView a, QStringView b);
