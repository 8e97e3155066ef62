#include "Fennix/services/LitCrypto.h"

#include "Fennix/services/LitDigest.h"

#include <gtest/gtest.h>

namespace {

TEST(LitDigestTest, MD5OfTexts) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "d41d8cd98f00b204e9800998ecf8427e"},
        {"abc", "900150983cd24fb0d6963f7d28e17f72"},
        {"message digest", "f96b697d7cb7938d525a2f31aaf161d0"},
    };
    for (const auto& [text, digest] : cases)
        EXPECT_EQ(MD5HexString(text), digest);
    // Names that differ only in characters beyond U+00FF stay apart.
    EXPECT_NE(MD5HexString(QString::fromUtf8("漢.vrk")), MD5HexString(QString::fromUtf8("字.vrk")));
}

TEST(LitDigestTest, Base64) {
    for (const char* bytes : {"", "a", "ab", "abc", "\xff\xfe\x01"})
        EXPECT_EQ(DecodeBase64String(EncodeBase64String(bytes)), bytes);
    EXPECT_EQ(EncodeBase64String("a"), "YQ==");
    EXPECT_EQ(DecodeBase64String("YW\r\nJ j-Z="), "abc");
    EXPECT_EQ(DecodeBase64String("YWJjZ"), "abc");
}

TEST(LitCryptoTest, BlocksComeBackWithTheirKeyOnly) {
    const CLitCrypto::Block plain{0x01234567, 0xFFFFFFFF};
    CLitCrypto none, cipher;
    cipher.SetKey(1, 2, 3, 0x80000000);
    for (const CLitCrypto* one : {&none, &cipher}) {
        CLitCrypto::Block block = plain;
        one->EncryptBlock(block);
        EXPECT_NE(block, plain);
        CLitCrypto::Block other = block;
        one->DecryptBlock(block);
        EXPECT_EQ(block, plain);
        (one == &none ? cipher : none).DecryptBlock(other);
        EXPECT_NE(other, plain);
    }
}

TEST(LitCryptoTest, TextsComeBack) {
    for (const QString& text : {QString(), QString("a"), QString::fromUtf8("é漢🙂"),
                                QString(QChar(0xFFFF)) + QChar(1), QString(200, 'x')})
        EXPECT_EQ(DecryptString(CryptString(text)), text);
    EXPECT_EQ(CryptString("a").size(), 4);
    // Documents hold this form: it never changes.
    EXPECT_EQ(CryptString("Kavro"), "owC7AHIA6gDeAA==");
}

} // namespace
