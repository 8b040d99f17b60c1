#include "core/database/sql/request.h"

#include "core/database/sql/scripts.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"

#include <QFile>

namespace ravo {

namespace {

bool isWordAt(const QString& text, qsizetype position)
{
    return position >= 0 && position < text.size() &&
           TClassChangement::EstCaractereMot(text[position]);
}

bool occursAt(const QString& text, qsizetype position, const QString& marker, ReplaceMode mode)
{
    const bool exact = mode == ReplaceMode::AnywhereExact || mode == ReplaceMode::WholeWordExact;
    const bool wholeWord = mode == ReplaceMode::WholeWord || mode == ReplaceMode::WholeWordExact;
    if (marker.isEmpty() || !QStringView(text).mid(position).startsWith(
                                marker, exact ? Qt::CaseSensitive : Qt::CaseInsensitive))
        return false;
    return !wholeWord ||
           !(isWordAt(text, position - 1) || isWordAt(text, position + marker.size()));
}

} // namespace

SqlRequest& SqlRequest::operator+=(const SqlRequest& more)
{
    text += more.text;
    values += more.values;
    return *this;
}

QString TClassChargementRequete::NomFichierRequete(int number) const
{
    return requestPath(QString("SQL%1.TXT").arg(number));
}

QString TClassChargementRequete::ChargeTexte(const QString& fileName)
{
    QFile file(productPath(fileName));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QString text = fromCp1252(file.readAll());
    if (text.endsWith('\n'))
        text.chop(text.endsWith("\r\n") ? 2 : 1);
    return text;
}

bool TClassChargementRequete::load(const QString& fileName, const QString& header)
{
    // A marker that a comment speaks of must not receive a value.
    const QString content = withoutComments(ChargeTexte(fileName)).trimmed();
    setText(content.isEmpty() ? content : header + content);
    return !content.isEmpty();
}

bool TClassChargementRequete::ChargeRequete(int number, bool withHeader)
{
    const QString header = QString("-- UFQNClas CHARGEMENT REQUETE ID n°:%1\r\n").arg(number);
    return load(NomFichierRequete(number), withHeader ? header : QString());
}

bool TClassChargementRequete::ChargeRequeteFichier(const QString& fileName, bool withHeader)
{
    // A line end in the name would close the comment.
    const QString header =
        "-- UFQNClas CHARGEMENT REQUETE Fichier :" + fileName.simplified() + "\r\n";
    return load(fileName, withHeader ? header : QString());
}

void TClassChargementRequete::setText(const QString& text)
{
    text_ = text;
    replacements_.clear();
}

bool TClassChargementRequete::EcrireRequete(const QString& fileName) const
{
    return replaceFile(fileName, toCp1252(text_));
}

void TClassChargementRequete::RemplaceParametre(const QString& marker, const SqlArgument& argument)
{
    RemplaceParametreMode(marker, argument, ReplaceMode::WholeWord);
}

void TClassChargementRequete::RemplaceParametreMode(const QString& marker,
                                                    const SqlArgument& argument, ReplaceMode mode)
{
    replacements_.push_back({marker, argument.fragment(), mode});
}

void TClassChargementRequete::RemplaceParametres(const SqlArguments& arguments)
{
    for (std::size_t i = 0; i < arguments.size(); ++i)
        RemplaceParametre('%' + QString::number(i + 1), arguments[i]);
}

SqlRequest TClassChargementRequete::request() const
{
    // A batch builds some requests for every employee, so most of the text is passed over at once.
    QString initials;
    for (const Replacement& replacement : replacements_)
        initials += replacement.marker.left(1).toUpper();

    SqlRequest result;
    for (qsizetype at = 0; at < text_.size();) {
        if (!initials.contains(text_[at].toUpper())) {
            result.text += text_[at++];
            continue;
        }
        const auto match = std::ranges::find_if(replacements_, [&](const Replacement& replacement) {
            return occursAt(text_, at, replacement.marker, replacement.mode);
        });
        if (match == replacements_.end()) {
            result.text += text_[at++];
            continue;
        }
        at += match->marker.size();
        if (match->fragment.text == "?" && result.text.endsWith('\'') && text_.mid(at, 1) == "'") {
            result.text.chop(1);
            ++at;
        }
        result += match->fragment;
    }
    return result;
}

QString TClassChangement::Remplace(const QString& text, const QString& marker, const QString& value,
                                   ReplaceMode mode)
{
    TClassRequete request;
    request.setText(text);
    request.RemplaceParametreMode(marker, SqlFragment{value, {}}, mode);
    return request.request().text;
}

int TClassChangement::Position(const QString& marker, const QString& text, ReplaceMode mode)
{
    for (qsizetype at = 0; at < text.size(); ++at) {
        if (occursAt(text, at, marker, mode))
            return int(at + 1);
    }
    return 0;
}

bool TClassChangement::EstCaractereMot(QChar character)
{
    return (character.unicode() < 128 && character.isLetterOrNumber()) ||
           QStringView(u"_àâäèéêëîïôöûü").contains(character);
}

} // namespace ravo
