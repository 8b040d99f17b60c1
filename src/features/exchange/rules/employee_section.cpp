#include "features/exchange/rules/employee_section.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/runtime/calendar.h"

namespace ravo {
namespace {

// With its key, which the record may hold apart.
QString numeroSecu(const F_RENSSAL& fiche)
{
    constexpr int sansCle = 13;
    const QString numero = fiche.FP_Secu_.Numero.text().trimmed();
    return numero.size() == sansCle ? numero + fiche.FP_Secu_.Cle.text() : numero;
}

// A stoppage's own event counts while it is not cancelled; what was made from one never does.
bool isItsOwnEvenement(const F_GHRSAL& evenement, const File<F_ArretDeTravail>& arrets)
{
    switch (evenement.EV_TypeDeLaFicheDOrigine) {
    case OrigineEvenement::Arret:
        PrepareCleArretDeTravailId(arrets, evenement.EV_NumeroDeLaFicheDOrigine);
        return found(SCHERCHER(arrets, 2)) && !(arrets->ARR_Statut & StatutArret::Annule);
    case OrigineEvenement::Regularisation:
    case OrigineEvenement::ArretIndemnise:
        return false;
    default:
        return true;
    }
}

} // namespace

void SectionSalaries::write()
{
    const DemandeEchange& demande = donnees_.demande;
    // By the week for those who are paid by the hour.
    contractuel_ = horaireDuContrat(courant_.fiche.FP_Salaire_.Type ? Cumul::HoraireHebdomadaire
                                                                    : Cumul::HoraireContrat);
    horaireMensuel_ = horaireDuContrat(Cumul::HoraireContrat);
    writeIdentite();
    if (demande.sections.infosSalarie)
        writeInformations();
    if (donnees_.avecPaie() && demande.sections.evenements)
        writeEvenements();
    if (donnees_.avecPaie() && demande.sections.historique)
        writeHistorique();
    if (demande.genre == GenreEchange::Periode && demande.sections.prevoyance)
        writePrevoyance(donnees_, courant_);
}

void SectionSalaries::writeIdentite()
{
    const F_RENSSAL& f = courant_.fiche;
    CodesEchange& codes = donnees_.codes;
    const QString nationalite =
        codes.entree(TypeTable::Nationalite, QString("%1").arg(f.FP_.Nation, 3, 10, QChar('0')))
            .TA_Variable.CodeTableLiee;
    const bool ailleurs = f.FP_Etab_.LieuDifferent != 0;
    const QString siretLieu = ailleurs ? f.FP_InfosDADSU_.SiretLieuDeTrav.text() : QString();
    donnees_.lignes.write(
        "SALARIE",
        {{"NumeroSecu", numeroSecu(f)},
         {"DateNaissance",
          f.FP_InfoDateDeNaissance ? QString() : Exter_DateTexte(f.FP_Naissance_.Date)},
         {"PaysNaissance", codes.pays(f.FP_CodePays)},
         {"Nationalite", codes.pays(nationalite)},
         {"Pays", codes.pays(f.FP_Adr_.Pays)},
         {"SecondPays", codes.pays(f.FP_Adr2_.Pays)},
         {"SirenLieu", sirenDe(siretLieu)},
         {"NicLieu", nicDe(siretLieu)},
         {"NatureContrat", codes.entree(TypeTable::NatureContrat, natureDuContrat(f)).TA_CodeDADSU},
         {"Convention",
          Exter_ValeurOuVide(codes.convention(f.FP_Affectation2_Convention.Convention))},
         {"StatutConventionnel", Exter_CodeTable(467, f.FP_CategorielConvention)},
         {"SituationFamiliale", codeSituationFamiliale(f.FP_Famille_.Situation)},
         {"Horaire", Exter_FormateNombre(contractuel_, 2)}},
        f);
}

void SectionSalaries::writeInformations()
{
    congesRestants_ = congesRestants();
    adhesionConges_ = adhesionConges();
    donnees_.lignes.write("INFOS_SALARIE");
    const F_RENSSAL& fiche = courant_.fiche;
    const ChangementsSalarie::Etat etat{fiche, 0, fiche.FP_Etab_.Code.text()};
    for (const InformationSalarie& information : Exter_Informations()) {
        const QString valeur = valeurDe(information, etat);
        if (!valeur.isEmpty())
            donnees_.lignes.write("INFO_SALARIE", {{"Nom", information.nom}, {"Valeur", valeur}});
    }
}

QString SectionSalaries::valeurDe(const InformationSalarie& information,
                                  const ChangementsSalarie::Etat& etat)
{
    // His pension page may give the time of a part-timer; otherwise it is that of his contract.
    const double declaree = courant_.evaluate(etat.fiche.FP_DadsCRC_.DureeNombre);
    return information.valeur(
        {.fiche = etat.fiche,
         .codes = donnees_.codes,
         .tarif = tarif(etat.fiche, etat.etablissement, etat.date),
         .horaireCollectif = horaireDeLEtablissement(etat.etablissement),
         .horaireSalarie = declaree > 0 ? declaree : horaireMensuel_,
         .contractuel = etat.contractuel ? courant_.evaluate(*etat.contractuel) : contractuel_,
         .congesRestants = congesRestants_,
         .adhesionConges = adhesionConges_});
}

const TTarifAT* SectionSalaries::tarif(const F_RENSSAL& fiche, const QString& etablissement,
                                       DayNumber date)
{
    const int rang = fiche.FP_DAS_.Taux_AT;
    const auto precedent = donnees_.anneesPrecedentes.find(etablissement);
    const bool anneePrecedente =
        date != 0 && date < donnees_.annee.debut && precedent != donnees_.anneesPrecedentes.end();
    const auto& tarifs = anneePrecedente ? precedent->second.ETH_.AT_
                                         : donnees_.etablissements[etablissement].ET_.AT_;
    const bool valide =
        rang >= 1 && rang <= int(tarifs.size()) && !(tarifs[rang - 1] == TTarifAT());
    return valide ? &tarifs[rang - 1] : nullptr;
}

double SectionSalaries::horaireDeLEtablissement(const QString& code)
{
    const auto connu = horaires_.find(code);
    if (connu != horaires_.end())
        return connu->second;
    return horaires_[code] = courant_.evaluate(horaireDe(donnees_.etablissements[code]));
}

double SectionSalaries::horaireDuContrat(int numero)
{
    const F_RENSSAL& fiche = courant_.fiche;
    if (const F_CUMSAL* cumul = Get_PCumulSalarie(courant_.owner).LireLigne<F_CUMSAL>(numero))
        return courant_.evaluate(cumul->VB_.ElementCum);
    const auto historique = courant_.owner.files().add<F_HCUM>();
    PrepareCleHistoConstante(historique, fiche.SA_No_Salarie, numero, courant_.periode.fin + 1, 0);
    SCHERCHER(historique, 1);
    const bool known = hasRecord(SRECULER(historique, 1)) &&
                       historique->SA_No_Salarie == fiche.SA_No_Salarie &&
                       historique->HU_Constante == numero;
    return known ? historique->HU_ValeurCumul.get() : 0;
}

double SectionSalaries::congesRestants()
{
    const auto& conges = courant_.fiche.FP_Conges_;
    const double restants = conges.ResteAPrendre + conges.AcquisEnCours;
    if (!donnees_.demande.bulletinEnCours || !isCalculated(courant_.salarie))
        return restants;
    const ContexteEvaluation contexte(courant_.owner);
    const auto cumul = [&](int numero) { return CALCCST_LitValeurCumul(contexte, numero); };
    return restants + (cumul(Cumul::CongesSupplementaires) + cumul(Cumul::CongesAcquis) -
                       cumul(Cumul::CongesPris));
}

// His number at the fund that pays the leave of the construction industry: that of the item
// which he last paid for it.
QString SectionSalaries::adhesionConges()
{
    const int numero = courant_.salarie.SA_No_Salarie;
    const auto paye = courant_.owner.files().add<F_HCOT>();
    DayNumber derniere = 0;
    int caisse = 0;
    for (const F_RUB& rubrique : rubriquesDeConges()) {
        PrepareCleHistoCotisation(paye, numero, rubrique.RU_Rubrique, 0, 0);
        for (const F_HCOT& ligne :
             recordsOf(paye, 1, &F_HCOT::SA_No_Salarie, &F_HCOT::HC_Rubrique)) {
            if (ligne.HC_Date > courant_.periode.fin)
                break;
            if (ligne.HC_Montant_Patronal != 0 && ligne.HC_Date > derniere) {
                derniere = ligne.HC_Date;
                caisse = rubrique.RU_Caisse;
            }
        }
    }
    if (derniere == 0)
        return {};
    return caisseDeLEtablissement(courant_.fiche.FP_Etab_.Code, caisse)
        .value_or(F_KES())
        .KE_No_Affiliation;
}

const std::vector<F_RUB>& SectionSalaries::rubriquesDeConges()
{
    if (rubriquesDeConges_)
        return *rubriquesDeConges_;
    rubriquesDeConges_.emplace();
    for (const F_RUB& rubrique : records(openFile<F_RUB>(), 1)) {
        if (rubrique.RU_type == RubriqueCotisation &&
            alimenteLeCompteur(rubrique, compteurDeLaCotisation))
            rubriquesDeConges_->push_back(rubrique);
    }
    return *rubriquesDeConges_;
}

void SectionSalaries::writeEvenements()
{
    constexpr int parValidite = 3;
    constexpr int declare = 11; // bit 3 of the second byte
    const int numero = courant_.salarie.SA_No_Salarie;
    DayNumber fin = courant_.periode.fin;
    if (donnees_.demande.bulletinEnCours && isCalculated(courant_.salarie))
        fin = std::max(fin, DonneFinDeMois(courant_.fiche.FP_Salaire_.FinPeriodePaie));
    donnees_.lignes.write("EVENEMENTS");
    const auto evenements = courant_.owner.files().add<F_GHRSAL>();
    const auto natures = courant_.owner.files().add<F_GHR>();
    const auto arrets = courant_.owner.files().add<F_ArretDeTravail>();
    PrepareCleEvenementSalarieValidite(evenements, numero, courant_.periode.debut, 0);
    for (const F_GHRSAL& evenement : recordsOf(evenements, parValidite, &F_GHRSAL::SA_No_Salarie)) {
        if (evenement.EV_DateValidite > fin)
            break;
        if (evenement.EV_FlagsControl.test(1) || evenement.TA_Motif.isBlank() ||
            evenement.EV_Valeur == 0 || !isItsOwnEvenement(evenement, arrets))
            continue;
        const QString motif =
            donnees_.codes.entree(TypeTable::MotifAbsence, evenement.TA_Motif).TA_CodeDADSU;
        const bool known = readNature(natures, evenement.NE_CodeNature);
        if (motif.isEmpty() && !evenement.EV_FlagsControl.test(declare) &&
            !(known && natures->NE_BaseDeCalcul.test(declare)))
            continue;
        const int unite = known ? natures->NE_UniteCaisseCP : 0;
        const int qualifiant = known ? natures->NE_QualifiantUniteDeTemps : 0;
        donnees_.lignes.write("EVENEMENT",
                              {{"Motif", motif},
                               {"Valeur", Exter_FormateNombre(evenement.EV_Valeur, 2)},
                               {"Unite", QString::number(unite < 2 ? 1 - unite : unite)},
                               {"Qualifiant", QString::number(qualifiant == 0   ? 2
                                                              : qualifiant == 1 ? 0
                                                                                : 1)}},
                              evenement);
    }
}

void SectionSalaries::writeHistorique()
{
    const ChangementsSalarie histoire(
        courant_.owner, courant_.fiche, courant_.periode, donnees_.annee, donnees_.codes,
        [this](const InformationSalarie& information, const ChangementsSalarie::Etat& etat) {
            return valeurDe(information, etat);
        });
    LignesEchange& lignes = donnees_.lignes;
    if (!histoire.entrees().empty())
        lignes.write("HISTORIQUE");
    for (const EntreeHistorique& entree : histoire.entrees()) {
        const QString date = Exter_DateTexte(entree.date);
        lignes.write("DATE_HISTORIQUE", {{"Date", date},
                                         {"DateMotif", entree.code.isEmpty() ? QString() : date},
                                         {"Motif", entree.code},
                                         {"Fin", QString::number(entree.fin)}});
        if (histoire.hasChanges())
            lignes.write("CHANGEMENTS");
        for (const ValeurChangee* changement : histoire.changements(entree))
            lignes.write("CHANGEMENT",
                         {{"Nom", changement->information->nom}, {"Valeur", changement->valeur}});
    }
}

} // namespace ravo
