#include "features/parameters/constants/expression_keypad.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_CST.h"
#include "core/payroll/constants/constant_files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/parameters/constants/constant_list.h"
#include "toolkit/windows/screen_services.h"

#include <QRegularExpression>

namespace ravo {
namespace {

enum Touche {
    Constante = 205,
    Reference = 206,
    Zero = 210,
    ToutEffacer = 226,
    EffacerLeTerme = 227,
    DeuxPoints = 228,
};

// From Zero on; a blank is no key.
constexpr QStringView keys = u"0123456789, +-*/";
constexpr QStringView operators = u"+-*/";
constexpr int longestReference = 10;

QChar keyOf(int commande)
{
    if (commande == DeuxPoints)
        return u':';
    return commande >= Zero && commande < Zero + keys.size() ? keys[commande - Zero] : u' ';
}

// The last character that is not part of a code or of a whole number.
QChar lastSign(QStringView text)
{
    const auto sign = std::find_if(text.rbegin(), text.rend(),
                                   [](QChar c) { return QStringView(u"#&:,.+-*/").contains(c); });
    return sign == text.rend() ? QChar() : *sign;
}

} // namespace

std::optional<int> FORMCALC_Erreur(const QString& text)
{
    static const QRegularExpression term(
        "\\G([0-9]+([.,][0-9]*)?|&[A-Z][0-9A-Z_]{0,9}|#[1-9][0-9]*(:[1-9][0-9]*)?)");
    for (int at = 0;; ++at) {
        const QRegularExpressionMatch match = term.match(text, at);
        if (!match.hasMatch())
            return at;
        at = int(match.capturedEnd());
        if (at == text.size())
            return std::nullopt;
        if (!operators.contains(text[at]))
            return at;
    }
}

bool FORMCALC_ControleConstantes(const QString& text)
{
    static const QRegularExpression constante("&([0-9A-Z_]+)");
    const File<F_CST> constantes = openFile<F_CST>();
    for (const QRegularExpressionMatch& match : constante.globalMatch(text)) {
        BSEL_D_PoseCleConstante(constantes, match.captured(1), 0);
        if (found(SCHERCHER(constantes, 1)))
            continue;
        MAIN_AfficheBoite(Boite::Information, programText(u"CSTINC").arg(match.captured(1)));
        return false;
    }
    return true;
}

ClavierExpression::ClavierExpression(QString& texte, QString& etat, Options options)
    : texte_(texte), etat_(etat), options_(std::move(options))
{
}

bool ClavierExpression::FORMCALC_Valide()
{
    const std::optional<int> error = FORMCALC_Erreur(texte_);
    apresLeCurseur_ = error ? int(texte_.size()) - *error : 0;
    return !error;
}

bool ClavierExpression::allows(QChar key) const
{
    if (key == u' ' || (apresLeCurseur_ == 0 && texte_.size() >= options_.capacite))
        return false;
    const QStringView typed = QStringView(texte_).chopped(apresLeCurseur_);
    const QChar before = typed.isEmpty() ? QChar() : typed.back();
    const QChar sign = lastSign(typed);
    if (key == u'0')
        return !QStringView(u"#&:").contains(before);
    if (key.isDigit())
        return before != u'&';
    if (key == u':')
        return !options_.sansSousReference && sign == u'#';
    const bool endsATerm = !typed.isEmpty() && before != sign;
    return endsATerm && (key != u',' || sign.isNull() || operators.contains(sign));
}

void ClavierExpression::put(QChar key)
{
    if (apresLeCurseur_ == 0)
        texte_ += key;
    else
        texte_[texte_.size() - apresLeCurseur_--] = key;
}

void ClavierExpression::appendTerm(QChar sign, const QString& term)
{
    if (term.isEmpty())
        return;
    texte_.chop(std::exchange(apresLeCurseur_, 0));
    if (texte_.size() + 1 + term.size() > options_.capacite)
        bip_erreur();
    else
        texte_ += sign + term;
}

void ClavierExpression::eraseLastTerm()
{
    apresLeCurseur_ = 0;
    if (!texte_.isEmpty() && operators.contains(texte_.back()))
        return texte_.chop(1);
    while (!texte_.isEmpty() && !operators.contains(texte_.back()))
        texte_.chop(1);
}

void ClavierExpression::execute(int commande)
{
    if (QString code; commande == Constante) {
        if (CST_L_ChoisitConstante(code))
            appendTerm(u'&', code);
    } else if (commande == Reference) {
        if (options_.chooseReference)
            appendTerm(u'#', options_.chooseReference().left(longestReference));
    } else if (commande == ToutEffacer) {
        texte_.clear();
        apresLeCurseur_ = 0;
    } else if (commande == EffacerLeTerme) {
        eraseLastTerm();
    } else if (allows(keyOf(commande))) {
        put(keyOf(commande));
    }
    etat_ = FORMCALC_Erreur(texte_) ? "E" : " ";
}

Answer ClavierExpression::FORMCALC_TraiteChamp(FieldCall& call)
{
    if (call.displaying())
        SUNT_ActiveBouton(bool(options_.chooseReference), Reference);
    if (!call.validating())
        return Answer::Yes;
    execute(call.command);
    call.value.setText(texte_);
    return Answer::YesRedisplay;
}

} // namespace ravo
