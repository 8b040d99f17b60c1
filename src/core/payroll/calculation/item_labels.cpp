#include "core/payroll/calculation/item_labels.h"

#include "core/payroll/constants/evaluator.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"

namespace ravo {

namespace {

constexpr Byte Entered = 0; // HM_FicheCalculee
constexpr Byte Computed = 1;

QString textOfConstant(ContexteEvaluation& contexte, const QString& code)
{
    const bool strict = std::exchange(contexte.calculDeBulletin, false);
    contexte.CALCCST_TexteValeur.clear();
    const double value = CALCCST_CalculConstanteParCode(contexte, nullptr, ConvertitCasse(code), 0);
    contexte.calculDeBulletin = strict;

    const int decimals = contexte.decimales.constante;
    const QString text = std::exchange(contexte.CALCCST_TexteValeur, {});
    return !text.isEmpty() ? text
                           : QString::number(ArrondiDecimales(decimals, value), 'f', decimals);
}

} // namespace

QString CALCUL_RemplaceVariablesLibelle(ContexteEvaluation& contexte, QString libelle, int longueur)
{
    for (qsizetype at = libelle.indexOf('&'); at >= 0; at = libelle.indexOf('&', at)) {
        const QString code = libelle.mid(at + 1, CodeConstante::capacity).section(' ', 0, 0);
        // An "&" may be a mere ampersand.
        if (code.isEmpty() || !contexte.donnees->BSEL_D_LitConstante(ConvertitCasse(code))) {
            ++at;
            continue;
        }
        libelle.remove(at, 1 + code.size());
        QString replacement = textOfConstant(contexte, code);
        if (libelle.size() + replacement.size() > longueur)
            replacement = "*";
        libelle.insert(at, replacement);
        at += replacement.size();
    }
    return libelle;
}

std::map<int, F_HCOM> libellesSaisis(ContexteEvaluation& contexte)
{
    const int salarie = contexte.salarie->SA_No_Salarie;
    const auto commentaires = contexte.donnees->file<F_HCOM>();
    PrepareCleHistoCommentaire(*commentaires, salarie, 0, DateSansFin, 0, Entered);
    std::map<int, F_HCOM> libelles;
    for (const F_HCOM& commentaire :
         recordsOf(commentaires, 1, &F_HCOM::SA_No_Salarie, &F_HCOM::HM_FicheCalculee)) {
        if (commentaire.HM_TypeDuBulletin == 0)
            libelles.emplace(commentaire.HM_CodeRubrique, commentaire);
    }
    return libelles;
}

// The computed twin goes too: the next calculation writes it again.
bool replaceLibelles(const File<F_HCOM>& commentaires, const F_SAL& salarie, int rubrique,
                     const F_HCOM& saisi)
{
    const auto key = [&](Byte genre) {
        PrepareCleHistoCommentaire(*commentaires, salarie.SA_No_Salarie, rubrique, DateSansFin, 0,
                                   genre);
    };
    for (const Byte genre : {Computed, Entered}) {
        key(genre);
        if (found(SCHERCHER(commentaires, 1)) && !written(SDETRUIRE(commentaires)))
            return false;
    }
    if (saisi.HM_Commentaire1.isBlank() && saisi.HM_Commentaire2.isBlank())
        return true;
    *commentaires = {};
    key(Entered);
    commentaires->SA_Matricule = salarie.SA_Matricule;
    commentaires->HM_Commentaire1 = saisi.HM_Commentaire1;
    commentaires->HM_Commentaire2 = saisi.HM_Commentaire2;
    commentaires->HM_Report = saisi.HM_Report;
    return written(SCREER(commentaires));
}

void dropLibellesCalcules(ContexteEvaluation& contexte, const std::map<int, F_HCOM>& libelles)
{
    const int salarie = contexte.salarie->SA_No_Salarie;
    const auto commentaires = contexte.donnees->file<F_HCOM>();
    PrepareCleHistoCommentaire(*commentaires, salarie, 0, DateSansFin, 0, Computed);
    for (const F_HCOM& commentaire : recordsOf(commentaires, 1, &F_HCOM::SA_No_Salarie,
                                               &F_HCOM::HM_FicheCalculee, &F_HCOM::HM_Date)) {
        if (!libelles.contains(commentaire.HM_CodeRubrique) && !written(SDETRUIRE(commentaires)))
            contexte.reportEcritureRefusee(commentaires);
    }
}

void CALCUL_EcritLibellesRubrique(ContexteEvaluation& contexte, const F_HCOM& saisi)
{
    F_HCOM calcule = saisi;
    calcule.HM_FicheCalculee = Computed;
    calcule.HM_Commentaire1 = CALCUL_RemplaceVariablesLibelle(contexte, saisi.HM_Commentaire1);
    calcule.HM_Commentaire2 = CALCUL_RemplaceVariablesLibelle(contexte, saisi.HM_Commentaire2);

    const auto commentaires = contexte.donnees->file<F_HCOM>();
    *commentaires = calcule;
    const bool exists = found(SCHERCHER(commentaires, 1));
    calcule.NoEnreg = commentaires->NoEnreg;
    if (exists && *commentaires == calcule)
        return;
    *commentaires = calcule;
    if (!written(exists ? SMODIFIER(commentaires) : SCREER(commentaires)))
        contexte.reportEcritureRefusee(commentaires);
}

} // namespace ravo
