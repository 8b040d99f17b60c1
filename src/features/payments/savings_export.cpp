#include "features/payments/savings_export.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_HST_CONTRAT.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/employees/period_value.h"
#include "core/platform/paths.h"
#include "core/runtime/interaction.h"
#include "core/session/choosers.h"

#include <QDir>

namespace ravo {
namespace {

constexpr int messageParametres = 5640;
const QStringList departsEnRetraite{"016", "048"};

QString ouiNon(bool oui)
{
    return oui ? "o" : "n";
}

bool readConstant(const File<F_CST>& constantes, const Operand& operande)
{
    BSEL_D_PoseCleConstante(*constantes, operande.code().text(), 0);
    return operande.isCode() && found(SCHERCHER(constantes, 1));
}

} // namespace

void TExportEpargneSalariale::CreeEnvironnement()
{
    TObjetEditionCalculee::CreeEnvironnement();
    const F_PAI& paie = parametresPaie();
    constanteBrut = paie.PP_CstBrutEpargne;
    constanteAnciennete = paie.PP_CstAncienneteEpargne;
    const int year = paie.PP_AnneeEnCours - 1;
    modePeriode = ModePeriode::Dates;
    setPeriode({JourDepuisDate(1, 1, year), JourDepuisDate(31, 12, year)});
}

void TExportEpargneSalariale::EnregistreGestionnaires()
{
    bind("genreExport", genreExport);
    bind("constanteBrut", constanteBrut);
    bind("constanteAnciennete", constanteAnciennete);
    bind("libelleBrut", libelleBrut_);
    bind("libelleAnciennete", libelleAnciennete_);
    onField(constanteBrut, [this](FieldCall& call) { return enterConstante(call, libelleBrut_); });
    onField(constanteAnciennete,
            [this](FieldCall& call) { return enterConstante(call, libelleAnciennete_); });

    bindRecord(fiche_.salarie, "epargnant");
    bind("nom", fiche_.nom);
    bind("identifiant", fiche_.identifiant);
    bind("resident", fiche_.resident);
    bind("soumisCSG", fiche_.soumisCSG);
    bind("pays", fiche_.pays);
    bind("statut", fiche_.statut);
    bind("civilite", fiche_.civilite);
    bind("naissance", fiche_.naissance);
    bind("entree", fiche_.entree);
    bind("sortie", fiche_.sortie);
    bind("dernierContrat", fiche_.dernierContrat);
    bind("anciennete", fiche_.anciennete);
    bind("brut", fiche_.brut);
}

Answer TExportEpargneSalariale::enterConstante(FieldCall& call, QString& libelle)
{
    const auto constantes = files().add<F_CST>();
    const auto show = [&](const Operand& operande) {
        const bool known = readConstant(constantes, operande);
        libelle = known ? constantes->CT_Intitule.text() : QString();
        return known;
    };
    if (!call.validating()) {
        show(*call.value.operand());
        return Answer::Yes;
    }
    if (call.zoom()) {
        FileOwner apart;
        QString code = call.value.text();
        if (!hasCode(ChoisitCodeParNature(
                {.owner = apart, .nature = NatureCode::Constante, .code = code, .liste = true})))
            return Answer::No;
        call.value.setText(code);
    }
    const Operand& typed = *call.value.operand();
    const bool known = show(typed);
    return known || !typed.isCode() ? Answer::YesRedisplay : Answer::No;
}

Lancement TExportEpargneSalariale::LanceImpression()
{
    if (TObjetEditionCalculee::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    const bool participation = genreExport == ParticipationAuxResultats;
    for (const Operand& each : {constanteAnciennete, constanteBrut}) {
        if (participation && readConstant(files().add<F_CST>(), each) &&
            carriesTotals(*files().add<F_CST>())) {
            tell(messageConstanteSansPeriode, each.code().text().trimmed());
            return Lancement::Arret;
        }
    }
    if (liste_) {
        masque = participation ? "EPARPAR1" : "EPARSAL1";
        return Lancement::Continue;
    }
    masque = participation ? "EPARPAR2" : "EPARSAL2";
    Class_PAI& paie = SocieteCourante->DonnePAI();
    paie.Charge();
    paie.fiche().PP_CstBrutEpargne = constanteBrut;
    paie.fiche().PP_CstAncienneteEpargne = constanteAnciennete;
    if (!paie.Sauve()) {
        MAIN_AfficheMessage(Boite::Information, messageParametres);
        return Lancement::Arret;
    }
    return Lancement::Continue;
}

bool TExportEpargneSalariale::composeRangs()
{
    if (!parcourt([this](const LigneSelection& ligne) {
            addRang(1, [this, each = ficheDe(ligne.salarie)] { fiche_ = each; });
        }))
        return false;
    if (liste_ || sansRang())
        return true;
    QDir().mkpath(productPath("TRANSFERT"));
    QString name = genreExport == ParticipationAuxResultats ? "TRANSFERT/Participation.TXT"
                                                            : "TRANSFERT/Salaries.TXT";
    return chooseFichier(name);
}

// The list follows the file by itself.
void TExportEpargneSalariale::TesteSelection(ScreenAnswer& reponse)
{
    relance = liste_ = !liste_ && resultat == ResultatEdition::Faite;
    reponse = ScreenAnswer::Redisplay;
}

double TExportEpargneSalariale::CalculeMontantsEpargne(const F_SAL& salarie,
                                                       const Operand& constante)
{
    const DemandeCumul demande{.periode = periode(), .sansBulletinEnCours = true};
    return sansBruit(valeurSurPeriode(evaluation(), salarie, constante, demande).value_or(0));
}

TExportEpargneSalariale::Fiche TExportEpargneSalariale::ficheDe(const F_SAL& salarie)
{
    *this->salarie = salarie;
    readSalarie(LireSal::Tout);
    const F_RENSSAL& record = *fiche;
    const auto tables = files().add<F_TAB>();
    const DayNumber hired = record.FP_Societe_.DateDEmbauche;
    const DayNumber left = record.FP_Societe_.DateDepart;

    Fiche each{.salarie = salarie,
               .nom = nomComplet(record),
               .identifiant = record.FP_IdentifiantEpargne.isBlank()
                                  ? QString(record.FP_Secu_.Numero)
                                  : QString(record.FP_IdentifiantEpargne),
               .resident = ouiNon(record.FP_ResidentFiscalEpargne),
               .soumisCSG = ouiNon(record.FP_SoumisCSGEpargne),
               .civilite = record.FP_Identite_.Civilite + 1,
               .naissance = record.FP_Naissance_.Date,
               .entree = hired,
               .sortie = left};
    const auto contrats = files().add<F_HST_CONTRAT>();
    SVIDER(contrats);
    contrats->SA_Matricule = salarie.SA_Matricule;
    DayNumber lastEnd = 0;
    for (const F_HST_CONTRAT& contrat : recordsOf(contrats, 1, &F_HST_CONTRAT::SA_Matricule)) {
        const DayNumber start = contrat.AC_Contrat_.DateDebutt, end = contrat.AC_Contrat_.DateFint;
        if (start != 0 && (each.entree == 0 || isBefore(start, each.entree)))
            each.entree = start;
        if (start != 0 && start != hired &&
            (each.dernierContrat == 0 || isBefore(each.dernierContrat, start)))
            each.dernierContrat = start;
        if (end != 0 && (lastEnd == 0 || isBefore(lastEnd, end)))
            lastEnd = end;
    }
    if (left == 0)
        each.sortie = lastEnd;
    if (TABLE_ChercheCode(tables, TypeTable::Pays, record.FP_Adr_.Pays))
        each.pays = tables->TA_Intitule;
    // He is present, retired, or has left for another reason.
    each.statut = "P";
    if (left != 0 &&
        TABLE_ChercheCode(tables, TypeTable::MotifDepart, record.FP_Societe_.MotifDepart))
        each.statut = departsEnRetraite.contains(tables->TA_CodeDADSU.text().trimmed()) ? "R" : "S";
    if (genreExport == ParticipationAuxResultats) {
        each.anciennete = CalculeMontantsEpargne(salarie, constanteAnciennete);
        each.brut = CalculeMontantsEpargne(salarie, constanteBrut);
    }
    return each;
}

} // namespace ravo
