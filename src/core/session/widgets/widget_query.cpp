#include "core/session/widgets/widget_query.h"

#include <QRegularExpression>

namespace ravo {
namespace {

struct Token {
    enum Kind { Blank, Quoted, Word, Parameter, Symbol };
    Kind kind;
    QString text;

    bool is(const char* word) const
    {
        return kind == Word && text.compare(QLatin1String(word), Qt::CaseInsensitive) == 0;
    }
    bool isAnyOf(std::initializer_list<const char*> words) const
    {
        return std::ranges::any_of(words, [this](const char* word) { return is(word); });
    }
    bool isSymbol(QChar symbol) const { return kind == Symbol && text == symbol; }
    bool namesEmployees() const
    {
        const QString name = kind == Quoted ? text.mid(1, text.size() - 2) : text;
        return (kind == Word || kind == Quoted) && name.compare("T_SAL", Qt::CaseInsensitive) == 0;
    }
};

// A comment counts as a blank.
std::vector<Token> tokensOf(const QString& sql)
{
    static const QRegularExpression token(
        R"((?<blank>(?:\s|--[^\r\n]*|/\*(?:.|\n)*?(?:\*/|\z))+)|(?<quoted>'(?:[^']|'')*'|"[^"]*"))"
        R"(|(?<parameter>%\w+%)|(?<word>[\w$.]+)|(?<symbol>.))");
    std::vector<Token> tokens;
    for (auto found = token.globalMatch(sql); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        const QString text = match.captured();
        if (match.hasCaptured("blank"))
            tokens.push_back({Token::Blank, " "});
        else if (match.hasCaptured("quoted"))
            tokens.push_back({Token::Quoted, text});
        else if (match.hasCaptured("parameter"))
            tokens.push_back({Token::Parameter, text});
        else if (match.hasCaptured("word")) {
            // "T_SAL.SA_Nom" is three tokens.
            for (const QString& part : text.split('.')) {
                tokens.push_back({Token::Word, part});
                tokens.push_back({Token::Symbol, "."});
            }
            tokens.pop_back();
        } else {
            tokens.push_back({Token::Symbol, text});
        }
    }
    while (!tokens.empty() && (tokens.back().kind == Token::Blank || tokens.back().isSymbol(';')))
        tokens.pop_back();
    return tokens;
}

// Where one SELECT begins and ends among the tokens.
struct Selection {
    std::size_t start;
    int depth;
    std::size_t where = 0;
    std::size_t tail = 0; // GROUP BY and what follows; 0 when there is none yet
    std::size_t end = 0;
    bool employees = false;
    bool counts = false;

    std::size_t conditionEnd() const { return tail != 0 ? tail : end; }
};

std::vector<Selection> selectionsOf(const std::vector<Token>& tokens)
{
    std::vector<Selection> done;
    std::vector<Selection> open;
    int depth = 0;
    const auto close = [&](std::size_t end) {
        open.back().end = end;
        done.push_back(open.back());
        open.pop_back();
    };
    for (std::size_t n = 0; n < tokens.size(); ++n) {
        const Token& token = tokens[n];
        if (token.isSymbol('('))
            ++depth;
        if (token.isSymbol(')')) {
            if (!open.empty() && open.back().depth == depth)
                close(n);
            --depth;
        }
        const bool here = !open.empty() && open.back().depth == depth;
        if (here && token.isAnyOf({"UNION", "INTERSECT", "EXCEPT"}))
            close(n);
        if (token.is("SELECT"))
            open.push_back({.start = n, .depth = depth});
        if (open.empty())
            continue;
        Selection& current = open.back();
        current.employees |= token.namesEmployees();
        current.counts |= token.is("COUNT");
        if (current.depth != depth)
            continue;
        if (token.is("WHERE") && current.where == 0)
            current.where = n;
        if (current.tail == 0 &&
            token.isAnyOf({"GROUP", "HAVING", "ORDER", "LIMIT", "OFFSET", "FETCH", "WINDOW"}))
            current.tail = n;
    }
    while (!open.empty())
        close(tokens.size());
    return done;
}

QString condition(const std::vector<int>& levels)
{
    if (levels.empty())
        return "1 = 0";
    QStringList allowed;
    for (const int level : levels)
        allowed << QString::number(level);
    return "COALESCE(T_SAL.SA_Confidentialite, 0) IN (" + allowed.join(", ") + ")";
}

bool isOneQuery(const std::vector<Token>& tokens)
{
    const auto first =
        std::ranges::find_if(tokens, [](const Token& token) { return token.kind != Token::Blank; });
    return first != tokens.end() && first->isAnyOf({"SELECT", "WITH"}) &&
           std::ranges::none_of(tokens, [](const Token& token) { return token.isSymbol(';'); });
}

} // namespace

QStringList parametresDeRequete(const QString& sql)
{
    QStringList names;
    for (const Token& token : tokensOf(sql)) {
        if (token.kind == Token::Parameter && !names.contains(token.text, Qt::CaseInsensitive))
            names += token.text;
    }
    return names;
}

SqlRequest prepareRequeteWidget(const QString& sql, const QMap<QString, QString>& parametres,
                                const std::vector<int>& niveaux)
{
    const std::vector<Token> tokens = tokensOf(sql);
    if (!isOneQuery(tokens))
        return {};
    std::vector<QString> before(tokens.size() + 1);
    std::vector<QString> after(tokens.size() + 1);
    for (const Selection& selection : selectionsOf(tokens)) {
        if (selection.employees) {
            const QString allowed = condition(niveaux);
            if (selection.where != 0) {
                after[selection.where] += " " + allowed + " AND (";
                before[selection.conditionEnd()] += ") ";
            } else {
                before[selection.conditionEnd()] += " WHERE " + allowed + " ";
            }
        }
        if (selection.depth != 0)
            continue;
        std::size_t list = selection.start;
        for (std::size_t n = list + 1; n < tokens.size() && n <= list + 2; ++n) {
            if (tokens[n].isAnyOf({"DISTINCT", "ALL"}))
                list = n;
        }
        after[list] +=
            selection.employees && !selection.counts ? " T_SAL.SA_CompteurNumero, " : " NULL, ";
    }
    SqlRequest request;
    for (std::size_t n = 0; n < tokens.size(); ++n) {
        const Token& token = tokens[n];
        request.text += before[n];
        if (token.kind == Token::Parameter) {
            request.text += '?';
            const QString value = parametres.value(token.text);
            request.values += value.isEmpty() ? QVariant() : QVariant(value);
        } else {
            request.text += token.text;
        }
        request.text += after[n];
    }
    request.text += before[tokens.size()];
    return request;
}

} // namespace ravo
