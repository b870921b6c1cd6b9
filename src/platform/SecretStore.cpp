/*
 * Seals texts with libsodium's secretbox under a random key from a file, and opens them again.
 * ProtectForUser makes the key if there is none, and returns a mark followed by the base64 form of
 * nonce, authentication tag and encrypted text. UnprotectForUser goes the same way back but never
 * makes a key, as a new one could not open anything.
 */
#include "platform/SecretStore.h"

#include <fcntl.h>
#include <sodium.h>
#include <sys/stat.h>

#include <array>
#include <vector>

#include "platform/Descriptor.h"
#include "platform/Files.h"
#include "platform/SystemInfo.h"

namespace platform {

namespace {

// UnprotectForUser knows sealed texts by this alone. With another mark, those already stored would
// come back still sealed, as if they were plain.
constexpr std::string_view sealedMark = "sealed1:";

using Key = std::array<unsigned char, crypto_secretbox_KEYBYTES>;

std::optional<Key> ReadKey(const std::string& path) {
    const Descriptor file(Repeat([&] { return open(path.c_str(), O_RDONLY | O_CLOEXEC); }));
    Key key;
    if (!file.IsOpen() || Repeat([&] { return read(file, key.data(), key.size()); }) != ssize_t(key.size()))
        return std::nullopt;
    return key;
}

// The file appears under its name only when it is whole, and never takes the place of another: what an old key has
// sealed would be lost.
void MakeKey(const std::string& path) {
    // mkostemp puts the real name in place of the X's, so the rename and the unlink below use the
    // same string.
    std::string unfinished = path + ".XXXXXX";
    Key key;
    randombytes_buf(key.data(), key.size());
    Descriptor file(mkostemp(unfinished.data(), O_CLOEXEC));
    if (!file.IsOpen()) return;
    // On the disk before it gets its final name, so that a power failure does not leave that name
    // on an empty file.
    const bool written = write(file, key.data(), key.size()) == ssize_t(key.size()) && fsync(file) == 0;
    if (!written || !RenameNew(unfinished, path)) unlink(unfinished.c_str());
}

// Reads the key back even after making it: when two programs make one at the same time, only one
// file gets the name, and both go on with that.
std::optional<Key> GetKey(bool make) {
    const auto directory = GetPrivateDirectory(Private::Data);
    if (!directory || sodium_init() < 0) return std::nullopt;
    const std::string path = *directory + "/secret.key";
    if (make && access(path.c_str(), F_OK) != 0) MakeKey(path);
    return ReadKey(path);
}

}  // namespace

std::optional<std::string> ProtectForUser(std::string_view secret) {
    const auto key = GetKey(true);
    if (!key) return std::nullopt;
    // Nonce, tag, text: a secret of 5 bytes takes 24 + 16 + 5 = 45, which is 60 characters in
    // base64.
    std::vector<unsigned char> sealed(crypto_secretbox_NONCEBYTES + crypto_secretbox_MACBYTES + secret.size());
    // A new nonce for each call; using one twice under the same key would reveal how two secrets
    // relate.
    randombytes_buf(sealed.data(), crypto_secretbox_NONCEBYTES);
    crypto_secretbox_easy(sealed.data() + crypto_secretbox_NONCEBYTES,
                          reinterpret_cast<const unsigned char*>(secret.data()), secret.size(), sealed.data(),
                          key->data());
    std::string text(sodium_base64_ENCODED_LEN(sealed.size(), sodium_base64_VARIANT_ORIGINAL), '\0');
    sodium_bin2base64(text.data(), text.size(), sealed.data(), sealed.size(), sodium_base64_VARIANT_ORIGINAL);
    text.pop_back();  // the zero byte at the end
    return std::string(sealedMark) + text;
}

std::optional<std::string> UnprotectForUser(std::string_view stored) {
    if (!stored.starts_with(sealedMark)) return std::string(stored);
    stored.remove_prefix(sealedMark.size());
    if (stored.empty()) return std::nullopt;
    const auto key = GetKey(false);
    std::vector<unsigned char> sealed(stored.size());
    size_t size = 0;
    // The size is checked before the subtraction below, which would wrap round for a short text.
    if (!key ||
        sodium_base642bin(sealed.data(), sealed.size(), stored.data(), stored.size(), nullptr, &size, nullptr,
                          sodium_base64_VARIANT_ORIGINAL) != 0 ||
        size < crypto_secretbox_NONCEBYTES + crypto_secretbox_MACBYTES)
        return std::nullopt;
    std::string secret(size - crypto_secretbox_NONCEBYTES - crypto_secretbox_MACBYTES, '\0');
    // Checks the tag first, so a wrong key or a changed byte fails here instead of giving garbage.
    if (crypto_secretbox_open_easy(reinterpret_cast<unsigned char*>(secret.data()),
                                   sealed.data() + crypto_secretbox_NONCEBYTES, size - crypto_secretbox_NONCEBYTES,
                                   sealed.data(), key->data()) != 0)
        return std::nullopt;
    return secret;
}

}  // namespace platform
