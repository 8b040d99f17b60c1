// Passwords are kept as salted Argon2id hashes, never in a form that can be read back.
#pragma once

#include <QByteArray>
#include <QString>

namespace ravo {

// A hash is ASCII text of at most this many characters.
constexpr int maxPasswordHashLength = 127;

QByteArray hashPassword(const QString& password);
bool passwordMatches(const QByteArray& hash, const QString& password);

// Unscrambles the password field of older records, only so that it can be hashed.
QByteArray VARINST_BrouilleTexte(QByteArray bytes);

} // namespace ravo
