#pragma once

#include <QByteArray>
#include <QString>

#include <array>
#include <cstdint>

/// A cipher of 64-bit blocks with a 128-bit key, for the seal of a stored number. It keeps nothing
/// secret from someone who has the program.
class CLitCrypto {
public:
    using Block = std::array<std::uint32_t, 2>;

    /// The key is zero until it is set.
    void SetKey(std::uint32_t k0, std::uint32_t k1, std::uint32_t k2, std::uint32_t k3);

    void EncryptBlock(Block& block) const;
    void DecryptBlock(Block& block) const;

private:
    std::array<std::uint32_t, 4> m_key{};
};

/// The scrambled form in which documents hold some texts, so that they can't be read at a glance.
QString CryptString(const QString& text);
QString DecryptString(const QString& stored);
/// The form of documents before version 6.7, which held single bytes.
QString DecryptStringA(const QString& stored);
