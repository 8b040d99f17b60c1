#include "core/payroll/payslips/payslip_content.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/shared_identity.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/helpers/amount_in_words.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/postal_address.h"
#include "core/payroll/calculation/former_stay.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/payslips/payslip_lines.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/official_numbers.h"
#include "core/runtime/texts.h"

#include <QDate>
#include <QLocale>

namespace ravo {

namespace {

constexpr int tableCivilites = 22;

// PP_BUL_Periode_ZonesLibres.
enum PeriodeZoneLibre { DuMois = 0, DuTrimestre = 1, DeLAnnee = 2 };

QString joined(const QStringList& parts, const QString& separator)
{
    QStringList kept;
    for (const QString& part : parts) {
        if (!part.trimmed().isEmpty())
            kept << part.trimmed();
    }
    return kept.join(separator);
}

QString capitalised(QString text)
{
    if (!text.isEmpty())
        text[0] = text[0].toUpper();
    return text;
}

// A text of the message file around a value; nothing without the value.
QString labelled(QStringView key, const QString& value)
{
    return value.trimmed().isEmpty() ? QString() : programText(key).arg(value.trimmed());
}

// --- Who pays whom, and for when

void describeEmployer(ContenuBulletin& contenu, const F_ETA* site)
{
    if (!parametresPaie().PP_Imp_Entete)
        return;
    const F_PSC& societe = parametresSociete();
    const F_ETA own = site ? *site : F_ETA();
    const auto either = [](const QString& first, const QString& second) {
        return first.trimmed().isEmpty() ? second : first;
    };
    const QString siret = either(own.ET_SIREN.text() + own.ET_NIC.text(), societe.PS_Siret);
    const QString activity = either(codeAPE(own), codeAPE(societe));

    contenu.employeur = societe.PS_Raison;
    const bool named = own.ET_Intitule.text().compare(societe.PS_Raison, Qt::CaseInsensitive) != 0;
    contenu.adresseEmployeur =
        joined({named ? own.ET_Intitule.text() : QString(),
                either(adressePostale(own.ET_Adr), adressePostale(societe.PS_Adr))},
               "\n");
    contenu.immatriculation =
        joined({labelled(u"BULSIR", officialNumberInGroups(siret)), labelled(u"BULAPE", activity),
                labelled(u"BULURS", own.No_Cotisant)},
               "  ·  ");
}

QString agreementOf(SalarieEnPaie& salarie, const F_ETA* site)
{
    const ShortString<10> code = codeDeConvention(salarie.fiche, site);
    if (code.text().isEmpty())
        return programText(u"BULCDT");
    const auto conventions = salarie.donnees.file<F_COL>();
    return UTILGA_ChercheCode(conventions, code) ? conventions->CO_Intitule.text() : code.text();
}

QString socialSecurityNumber(const F_RENSSAL& fiche)
{
    return officialNumberInGroups(numeroSecuEtCle(fiche));
}

void describeSituation(ContenuBulletin& contenu, SalarieEnPaie& salarie, const F_ETA* site)
{
    const F_RENSSAL& fiche = salarie.fiche;
    const auto& poste = fiche.FP_Affectation_;
    const auto& presence = fiche.FP_Societe_;
    const DayNumber left = presence.DateDepart <= contenu.fin ? DayNumber(presence.DateDepart) : 0;
    const DayNumber seniority =
        presence.DateAnciennete != presence.DateDEmbauche ? DayNumber(presence.DateAnciennete) : 0;
    // A payslip that takes hours back has none of its own.
    const auto amount = [&](int cumul) {
        const double value = ArrondiDecimales(2, salarie.cumul(cumul).Intermediaire);
        return value <= 0 ? QString() : formatAmount(value);
    };

    const std::pair<QStringView, QString> mentions[] = {
        {u"BULMAT", salarie.salarie->SA_Matricule},
        {u"BULNIR", socialSecurityNumber(fiche)},
        {u"BULEMP", poste.EmploiOccupe},
        {u"BULCLA", capitalised(joined({poste.Qualification, labelled(u"BULNIV", poste.Niveau),
                                        labelled(u"BULCOE", poste.Coefficient),
                                        labelled(u"BULIND", poste.Indice)},
                                       ", "))},
        {u"BULENT",
         joined({FormateDate(presence.DateDEmbauche), labelled(u"BULANC", FormateDate(seniority))},
                " ")},
        {u"BULSOR", FormateDate(left)},
        {u"BULFOR", forfaitEnJours(fiche).value_or(QString())},
        {u"BULHOR", aDesHeures(fiche) ? joined({labelled(u"BULHEU", amount(Cumul::HeuresPeriode)),
                                                labelled(u"BULTAU", amount(Cumul::SalaireHoraire))},
                                               ", ")
                                      : QString()},
        {u"BULCCN", agreementOf(salarie, site)},
    };
    auto place = contenu.situation.begin();
    for (const auto& [key, value] : mentions) {
        if (!value.trimmed().isEmpty())
            *place++ = {programText(key), value.trimmed()};
    }
    // The name of the agreement, which comes last, may take two rows.
    constexpr int longestInARow = 46;
    QString& last = std::prev(place)->valeur;
    const auto cut = last.lastIndexOf(' ', longestInARow);
    if (place != contenu.situation.end() && last.size() > longestInARow && cut > 0) {
        place->valeur = last.mid(cut + 1);
        last.truncate(cut);
    }
}

void describeEmployee(ContenuBulletin& contenu, const F_RENSSAL& fiche)
{
    const auto& identite = fiche.FP_Identite_;
    contenu.salarie = joined(
        {LibelleCodeTable(tableCivilites, identite.Civilite + 1), identite.Prenom, identite.Nom},
        " ");
    contenu.adresseSalarie = adressePostale(fiche.FP_ChoixAdresse ? fiche.FP_Adr2_ : fiche.FP_Adr_);

    const auto& salaire = fiche.FP_Salaire_;
    contenu.debut = salaire.DebutPeriodePaie;
    contenu.fin = salaire.FinPeriodePaie;
    contenu.mois = QLocale(QLocale::French).toString(toQDate(contenu.fin), u"MMMM yyyy");

    const QString currency = parametresPaie().PP_MonnaieTenuePaie.Code;
    contenu.monnaie = currency == "EUR" ? "€" : currency;
}

// --- The foot

// The month joins the quarter and the year only when it is closed.
double totalOf(const TValeursPeriodes& cumul, int period)
{
    const double earlier = period == DeLAnnee      ? cumul.Annee.get()
                           : period == DuTrimestre ? cumul.Trimestre.get()
                                                   : 0;
    return earlier + cumul.Mois + cumul.Intermediaire;
}

QString paymentOf(const F_RENSSAL& fiche, double net)
{
    if (net <= 0)
        return programText(u"BULRIE");
    const auto& salaire = fiche.FP_Salaire_;
    const auto& modes = parametresPaie().PP_ModePAiement;
    const QString mode =
        salaire.ModeDePayement < modes.size() ? modes[salaire.ModeDePayement].text() : QString();
    return joined(
        {labelled(u"BULPAY", FormateDate(salaire.DateDePaie)), labelled(u"BULPAR", mode.toLower())},
        "  ·  ");
}

// He is told each month of the rest that his overtime has earned (article D3171-11).
void showRepos(ContenuBulletin& contenu, const SalarieEnPaie& salarie)
{
    const double acquis = salarie.cumul(Cumul::ReposAcquis).Intermediaire;
    const double pris = salarie.cumul(Cumul::ReposPris).Intermediaire;
    const double solde = reposDu(salarie.fiche, salarie.cumuls);
    const auto zone = std::ranges::find(contenu.zonesLibres, Mention());
    if ((solde != 0 || acquis != 0 || pris != 0) && zone != contenu.zonesLibres.end())
        *zone = {programText(u"BULREP"), formatAmount(solde)};
}

void describeTotals(ContenuBulletin& contenu, const SalarieEnPaie& salarie)
{
    const F_PAI& pai = parametresPaie();
    contenu.netAPayer = salarie.cumul(Cumul::NetAPayer).Intermediaire;
    contenu.paiement = paymentOf(salarie.fiche, contenu.netAPayer);
    contenu.netEnLettres = SOMLET_MontantEnLettres(
        contenu.netAPayer, {.decimales = pai.PP_NbDecimales_Montant,
                            .prefixe = contenu.netAPayer < 0 ? programText(u"BULNEG") : QString()});

    const std::pair<QStringView, int> columns[] = {
        {u"BULCU1", Cumul::HeuresRemunerees},      {u"BULCU2", Cumul::Brut},
        {u"BULCU3", Cumul::PlafondSalarie},        {u"BULCU4", Cumul::CotisationsSalariales},
        {u"BULCU5", Cumul::CotisationsPatronales}, {u"BULCU6", Cumul::CoutTotal},
        {u"BULCU7", Cumul::NetImposable}};
    std::ranges::transform(columns, contenu.cumuls.begin(), [&](const auto& column) {
        const TValeursPeriodes cumul = salarie.cumul(column.second);
        if (column.second == Cumul::HeuresRemunerees && !aDesHeures(salarie.fiche))
            return CumulImprime();
        return CumulImprime{programText(column.first), cumul.Intermediaire,
                            totalOf(cumul, DeLAnnee)};
    });

    const auto month = [&](int numero) { return totalOf(salarie.cumul(numero), DuMois); };
    const SoldeConges solde = sansAvance(soldeDesConges(salarie.fiche, salarie.cumuls));
    contenu.congesParLaCaisse = salarie.fiche.FP_CodeCaisseDeCongesPayes != 0;
    contenu.congesAcquis = ArrondiDecimales(2, month(Cumul::CongesAcquis));
    contenu.congesPris = month(Cumul::CongesPris);
    // A remainder of the computation would print as -0,00.
    contenu.congesEnCours = ArrondiDecimales(2, solde.enCours);
    contenu.congesRestants = ArrondiDecimales(2, solde.restants);

    for (std::size_t zone = 0; zone < contenu.zonesLibres.size(); ++zone) {
        if (const int numero = pai.PP_BUL_Cst_ZonesLibres[zone])
            contenu.zonesLibres[zone] = {
                pai.PP_BUL_Titre_ZonesLibre[zone],
                formatAmount(totalOf(salarie.cumul(numero), pai.PP_BUL_Periode_ZonesLibres[zone]))};
    }
    showRepos(contenu, salarie);
}

} // namespace

ContenuBulletin composeBulletin(SalarieEnPaie& salarie, FormeBulletin forme)
{
    ContenuBulletin contenu;
    const F_RENSSAL& fiche = salarie.fiche;
    const auto& paie = fiche.FP_Salaire_;
    const SejourDuBulletin sejour(salarie.fiche, salarie.cumuls,
                                  {paie.DebutPeriodePaie, paie.FinPeriodePaie});
    const F_ETA* site = salarie.donnees.etablissement(salarie.salarie->ET_Etablissement);
    describeEmployer(contenu, site);
    describeEmployee(contenu, fiche);
    describeSituation(contenu, salarie, site);

    contenu.forme = forme;
    contenu.lignes =
        forme == FormeBulletin::Detaillee ? lignesDetaillees(salarie) : lignesOfficielles(salarie);
    describeTotals(contenu, salarie);
    return contenu;
}

} // namespace ravo
