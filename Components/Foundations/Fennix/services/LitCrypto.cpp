#include "Fennix/services/LitCrypto.h"

#include "Fennix/services/LitDigest.h"
#include "platform/CodePage.h"

#include <string_view>

namespace {

constexpr std::uint32_t delta = 0x7C4A9E3B;
constexpr int cycles = 32;

/// Documents hold texts scrambled with these bytes: they never change.
constexpr std::string_view scrambler = "XZ\374xothAtf\244\241tz\334UA128qyn7dQb9Hg"
                                       "6vd\356\2509TuHvbpxUS\2635\301XaD9f8Cd\275\357l\360"
                                       "\3509\332ZRe48am\312\325Veu6NAItpI\2543o\330R\3270b";
static_assert(scrambler.size() == 90);

int scramblerAt(qsizetype i) {
    return static_cast<signed char>(scrambler[std::size_t(i) % scrambler.size()]);
}

} // namespace

void CLitCrypto::SetKey(std::uint32_t k0, std::uint32_t k1, std::uint32_t k2, std::uint32_t k3) {
    m_key = {k0, k1, k2, k3};
}

void CLitCrypto::EncryptBlock(Block& block) const {
    auto& [y, z] = block;
    std::uint32_t sum = 0;
    for (int cycle = 0; cycle < cycles; ++cycle) {
        sum += delta;
        y += ((z << 4) + m_key[0]) ^ (z + sum) ^ ((z >> 5) + m_key[1]);
        z += ((y << 4) + m_key[2]) ^ (y + sum) ^ ((y >> 5) + m_key[3]);
    }
}

void CLitCrypto::DecryptBlock(Block& block) const {
    auto& [y, z] = block;
    std::uint32_t sum = delta * cycles;
    for (int cycle = 0; cycle < cycles; ++cycle) {
        z -= ((y << 4) + m_key[2]) ^ (y + sum) ^ ((y >> 5) + m_key[3]);
        y -= ((z << 4) + m_key[0]) ^ (z + sum) ^ ((z >> 5) + m_key[1]);
        sum -= delta;
    }
}

QString CryptString(const QString& text) {
    QByteArray bytes;
    bytes.reserve(2 * text.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        const std::uint16_t unit = std::uint16_t(text[i].unicode() + scramblerAt(i));
        bytes += char(unit & 0xFF);
        bytes += char(unit >> 8);
    }
    return EncodeBase64String(bytes);
}

QString DecryptString(const QString& stored) {
    const QByteArray bytes = DecodeBase64String(stored);
    QString text(bytes.size() / 2, Qt::Uninitialized);
    for (qsizetype i = 0; i < text.size(); ++i) {
        const int unit = std::uint8_t(bytes[2 * i]) | std::uint8_t(bytes[2 * i + 1]) << 8;
        text[i] = QChar(std::uint16_t(unit - scramblerAt(i)));
    }
    return text;
}

QString DecryptStringA(const QString& stored) {
    QByteArray bytes = DecodeBase64String(stored);
    for (qsizetype i = 0; i < bytes.size(); ++i)
        bytes[i] = char(bytes[i] - scramblerAt(i));
    return QString::fromStdString(platform::fromCodePage(bytes.toStdString()));
}
