#include "core/runtime/passwords.h"

#include "core/runtime/exceptions.h"

#include <sodium.h>

namespace ravo {
namespace {

static_assert(maxPasswordHashLength + 1 == crypto_pwhash_argon2id_STRBYTES);

void startSodium()
{
    if (sodium_init() < 0)
        throw Error("La bibliothèque de chiffrement ne démarre pas.");
}

} // namespace

QByteArray hashPassword(const QString& password)
{
    startSodium();
    const QByteArray utf8 = password.toUtf8();
    char hash[crypto_pwhash_argon2id_STRBYTES];
    if (crypto_pwhash_argon2id_str(hash, utf8.constData(), utf8.size(),
                                   crypto_pwhash_argon2id_OPSLIMIT_INTERACTIVE,
                                   crypto_pwhash_argon2id_MEMLIMIT_INTERACTIVE) != 0)
        throw EQNMemory();
    return hash;
}

bool passwordMatches(const QByteArray& hash, const QString& password)
{
    startSodium();
    const QByteArray utf8 = password.toUtf8();
    return crypto_pwhash_argon2id_str_verify(hash.constData(), utf8.constData(), utf8.size()) == 0;
}

QByteArray VARINST_BrouilleTexte(QByteArray bytes)
{
    int position = 0;
    for (char& byte : bytes)
        byte = char(-byte - ++position);
    return bytes;
}

} // namespace ravo
