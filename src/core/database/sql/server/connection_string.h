// Which server to reach, which database and as whom: the items of a connection file.
//
//     [CONNECTION SQL]
//     Provider=PostgreSQL
//     Data Source=serveur,5432
//     Initial Catalog=DURAND
//     User ID=paie
//     PwdCrypt=171-24-9
#pragma once

#include <QString>

#include <optional>
#include <vector>

namespace ravo {

namespace ConnectionKey {
inline constexpr QStringView Provider = u"Provider";
inline constexpr QStringView Server = u"Data Source"; // a host or a socket folder, then ",port"
inline constexpr QStringView Catalog = u"Initial Catalog";
inline constexpr QStringView User = u"User ID";
inline constexpr QStringView Password = u"Password";
// "SSPI": the server recognises the system account, and no password is needed.
inline constexpr QStringView Integrated = u"Integrated Security";
inline constexpr QStringView SslMode = u"SSL Mode";
// The ODBC driver, by its name on the machine, when it is not the usual one.
inline constexpr QStringView Driver = u"Driver";
// Never in a file: the part of the database that a session works in, when it is not the company.
inline constexpr QStringView Schema = u"Schema";
} // namespace ConnectionKey

class TStringConnection {
public:
    // False when the file has no such section, or an empty one.
    bool LitSection(const QString& fileName);
    // The file is for its owner and its group only. False when it would be too long to pass for a
    // connection file.
    [[nodiscard]] bool GSOC_CreeFichierConnexion(const QString& fileName) const;

    // Reads "Key=value;Key=value;", or PostgreSQL's own form, "host=localhost port=5544 user=ravo".
    // Nothing for a text that is neither.
    static std::optional<TStringConnection> parse(const QString& text);
    // Text after the last ";" is ignored.
    void Decompose(const QString& text);

    // Keys ignore case, and "User" is "User ID".
    QString value(QStringView key) const;
    // A key that is already there keeps its place; an empty value removes it.
    void set(QStringView key, const QString& value);

    bool isIntegrated() const;
    // The same server and database, for an account that has a password.
    TStringConnection GSOC_ChaineAvecMotDePasse(const QString& user, const QString& password) const;

private:
    struct TProprieteConnection {
        QString key;
        QString value;
    };

    void addItem(const QString& item);

    std::vector<TProprieteConnection> items_;
};

} // namespace ravo
