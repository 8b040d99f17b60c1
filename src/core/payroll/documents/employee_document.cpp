#include "core/payroll/documents/employee_document.h"

#include "core/payroll/employees/stays.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/system_record.h"
#include "core/runtime/texts.h"

#include <QLocale>

namespace ravo {
namespace {

double amountOf(const std::vector<SommeDite>& sommes, const QString& nom)
{
    double total = 0;
    for (const SommeDite& each : sommes)
        total += each.nom == nom ? each.montant : 0;
    return ArrondiDecimales(2, total);
}

} // namespace

DayNumber jourDeRemise(DayNumber depart)
{
    return std::max(DonneDateDeTravail(), depart);
}

F_RENSSAL contratEntier(const F_RENSSAL& fiche, F_RENSSAL sejour)
{
    sejour.FP_Societe_.DateDEmbauche = entreeDuSejour(fiche, sejour);
    return sejour;
}

QString moisEnLettres(DayNumber jour)
{
    return QLocale(QLocale::French).toString(toQDate(jour), "MMMM yyyy");
}

DayNumber DocumentSalarie::retourApres(DayNumber jour) const
{
    for (const TPresenceSociete& presence : presencesDe(dossier.fiche())) {
        if (presence.DateDEmbauche > jour)
            return presence.DateDEmbauche;
    }
    return 0;
}

void DocumentSalarie::garde(const QString& nom, double montant)
{
    if (montant != 0)
        sommesGardees_ << (nom + ' ' + formatAmount(montant)).trimmed();
}

void DocumentSalarie::gardeMois(DayNumber jour)
{
    moisGardes_.insert(DonneDebutDeMois(jour));
}

void DocumentSalarie::forgetGardes()
{
    sommesGardees_.clear();
    moisGardes_.clear();
}

QStringList DocumentSalarie::gardes() const
{
    QStringList gardes;
    for (auto each = moisGardes_.begin(); each != moisGardes_.end(); ++each) {
        const DayNumber premier = *each;
        auto next = std::next(each);
        while (next != moisGardes_.end() && *next == AjouteMois(*each, 1))
            each = next++;
        gardes << (*each == premier
                       ? moisEnLettres(premier)
                       : programText(u"DOCMAM").arg(moisEnLettres(premier), moisEnLettres(*each)));
    }
    return gardes + sommesGardees_;
}

ControleDePaie DocumentSalarie::compare(const std::vector<SommeDite>& avant) const
{
    const std::vector<SommeDite> apres = sommes();
    ControleDePaie controle;
    for (const std::vector<SommeDite>* dites : {&apres, &avant}) {
        for (const SommeDite& each : *dites) {
            const bool isKnown =
                std::ranges::count(controle.ecarts, each.nom, &EcartDePaie::nom) != 0;
            const double ici = amountOf(avant, each.nom), bulletins = amountOf(apres, each.nom);
            if (!isKnown && ici != bulletins)
                controle.ecarts.push_back({each.nom, ici, bulletins});
        }
    }
    // Whoever was told of a later payslip adds its pay where it belongs.
    const auto [suite, brut] = payeEnsuite();
    double ajoute = 0;
    bool isMore = !controle.ecarts.empty();
    for (const EcartDePaie& each : controle.ecarts) {
        ajoute += each.ici - each.bulletins;
        isMore &= each.ici > each.bulletins;
    }
    if (suite != 0 && isMore && ArrondiDecimales(2, ajoute - brut) == 0)
        return {};
    controle.payeEnsuite = suite;
    return controle;
}

} // namespace ravo
