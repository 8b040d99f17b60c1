// SQL text and the values that go with it. A value is never pasted into the text: it is bound.
#pragma once

#include <QDate>
#include <QString>
#include <QVariant>

#include <initializer_list>
#include <variant>
#include <vector>

namespace ravo {

// A statement, or a piece of one: each "?" of the text stands for the next value.
struct SqlRequest {
    QString text;
    QVariantList values;

    bool isEmpty() const { return text.isEmpty(); }
    SqlRequest& operator+=(const SqlRequest& more);
    bool operator==(const SqlRequest&) const = default;
};

// Text that the program itself wrote, such as " TOP 0 " or a key condition.
using SqlFragment = SqlRequest;

// What a marker such as "%1" receives: a value, or a fragment with values of its own.
class SqlArgument {
public:
    SqlArgument(int value) : fragment_{"?", {value}} {}
    SqlArgument(qint64 value) : fragment_{"?", {value}} {}
    SqlArgument(unsigned value) : SqlArgument(qint64(value)) {}
    SqlArgument(double value) : fragment_{"?", {value}} {}
    SqlArgument(const QString& value) : fragment_{"?", {value}} {}
    SqlArgument(const char* value) : SqlArgument(QString::fromUtf8(value)) {}
    SqlArgument(QDate value) : fragment_{"?", {value}} {}
    SqlArgument(SqlFragment fragment) : fragment_(std::move(fragment)) {}
    // Record fields: short strings and stored numbers.
    template <typename Field>
    requires requires(const Field& field)
    {
        field.bytes();
        field.text();
    }
    SqlArgument(const Field& field) : SqlArgument(field.text()) {}
    template <typename Field>
    requires requires(const Field& field) { field.get(); }
    SqlArgument(const Field& field) : SqlArgument(field.get()) {}

    const SqlFragment& fragment() const { return fragment_; }

private:
    SqlFragment fragment_;
};

using SqlArguments = std::vector<SqlArgument>;

enum class ReplaceMode { Anywhere = 0, WholeWord = 1, AnywhereExact = 2, WholeWordExact = 3 };

// Loads a stored request and gives its markers their arguments.
class TClassChargementRequete {
public:
    virtual ~TClassChargementRequete() = default;

    // "REQUETES/SQL<n>.TXT" in the product folder.
    virtual QString NomFichierRequete(int number) const;
    // The content of a request file; empty when it is missing.
    static QString ChargeTexte(const QString& fileName);

    // Each replaces the text and forgets the arguments. False when the text is empty, which it
    // stays even if the header line was asked for.
    bool ChargeRequete(int number, bool withHeader = true);
    bool ChargeRequeteFichier(const QString& fileName, bool withHeader = true);
    void setText(const QString& text);
    const QString& text() const { return text_; }
    bool EcrireRequete(const QString& fileName) const;

    // A marker keeps the first argument that it is given.
    virtual void RemplaceParametre(const QString& marker, const SqlArgument& argument);
    void RemplaceParametreMode(const QString& marker, const SqlArgument& argument,
                               ReplaceMode mode);
    // "%1", "%2" and so on.
    void RemplaceParametres(const SqlArguments& arguments);

    // The markers are replaced in one pass, so an argument is never searched for markers. Quotes
    // written around a marker that receives a value are dropped.
    SqlRequest request() const;

private:
    struct Replacement {
        QString marker;
        SqlFragment fragment;
        ReplaceMode mode;
    };

    bool load(const QString& fileName, const QString& header);

    QString text_;
    std::vector<Replacement> replacements_;
};

using TClassRequete = TClassChargementRequete;

// The same replacement on plain text.
struct TClassChangement {
    static QString Remplace(const QString& text, const QString& marker, const QString& value,
                            ReplaceMode mode);
    // From 1; 0 when absent.
    static int Position(const QString& marker, const QString& text, ReplaceMode mode);
    static bool EstCaractereMot(QChar character);
};

} // namespace ravo
