#include "Fennix/object/LitNaturalLess.h"

#include <algorithm>

namespace {

char16_t folded(QChar c) {
    return c >= u'A' && c <= u'Z' ? char16_t(c.unicode() + (u'a' - u'A')) : c.unicode();
}

int compare(QStringView a, QStringView b) {
    const qsizetype length = std::min(a.size(), b.size());
    for (qsizetype i = 0; i < length; ++i)
        if (const int difference = folded(a[i]) - folded(b[i])) return difference;
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

bool isDigit(QChar c) { return c >= u'0' && c <= u'9'; }

QStringView beforeNumber(QStringView text) {
    return text.first(std::find_if(text.begin(), text.end(), isDigit) - text.begin());
}

// Without leading zeros, so that the longer one is the larger one.
QStringView firstNumber(QStringView text) {
    const auto begin = std::find_if(text.begin(), text.end(), isDigit);
    const auto end = std::find_if_not(begin, text.end(), isDigit);
    const auto first = std::find_if(begin, end, [](QChar c) { return c != u'0'; });
    return text.sliced(first - text.begin(), end - first);
}

} // namespace

bool NaturalLess(QStringView a, QStringView b) {
    if (compare(beforeNumber(a), beforeNumber(b)) == 0) {
        const QStringView first = firstNumber(a), second = firstNumber(b);
        if (first.size() != second.size()) return first.size() < second.size();
        if (const int difference = compare(first, second)) return difference < 0;
    }
    return compare(a, b) < 0;
}
