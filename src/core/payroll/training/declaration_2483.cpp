#include "core/payroll/training/declaration_2483.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/das_parameters.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/training/sessions.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

using F = F_CERFA2483;

// By category: workers, employees, supervisors, executives.
constexpr int categories = 4;
using Effectifs = std::array<Int16 F::*, categories>;
using Heures = std::array<Real F::*, categories>;

constexpr Effectifs hommes{&F::CER_Sa_hommes_ouvriers, &F::CER_Sa_hommes_employes,
                           &F::CER_Sa_hommes_agents, &F::CER_Sa_hommes_cadres};
constexpr Effectifs femmes{&F::CER_Sa_femmes_ouvriers, &F::CER_Sa_femmes_employes,
                           &F::CER_Sa_femmes_agents, &F::CER_Sa_femmes_cadres};
constexpr Effectifs hommesFormes{&F::CER_Sa_hommes_ouvriersHorsCIF,
                                 &F::CER_Sa_hommes_employesHorsCIF, &F::CER_Sa_hommes_agentsHorsCIF,
                                 &F::CER_Sa_hommes_cadresHorsCIF};
constexpr Effectifs femmesFormees{&F::CER_Sa_femmes_ouvriersHorsCIF,
                                  &F::CER_Sa_femmes_employesHorsCIF,
                                  &F::CER_Sa_femmes_agentsHorsCIF, &F::CER_Sa_femmes_cadresHorsCIF};
constexpr Effectifs salariesDIF{&F::CER_NbSalariesouvriersDIF, &F::CER_NbSalariesemployesDIF,
                                &F::CER_NbSalariesagentsDIF, &F::CER_NbSalariescadresDIF};
constexpr Heures heures{&F::CER_NbHeuresouvriers, &F::CER_NbHeuresemployes, &F::CER_NbHeuresagents,
                        &F::CER_NbHeurescadres};
constexpr Heures heuresDIF{&F::CER_NbHeuresouvriersDIF, &F::CER_NbHeuresemployesDIF,
                           &F::CER_NbHeuresagentsDIF, &F::CER_NbHeurescadresDIF};
constexpr Heures heuresOuvertes{&F::CER_NbHeuresOuvOuvriersDIF, &F::CER_NbHeuresOuvEmployesDIF,
                                &F::CER_NbHeuresOuvAgentsDIF, &F::CER_NbHeuresOuvCadresDIF};

// Declared in whole units.
constexpr Real F::*calcules[] = {&F::CER_NbSalariesMensuelMoyen,
                                 &F::CER_NbHeuresAllocation,
                                 &F::CER_MontantDesSalarairesVerses,
                                 &F::CER_DepensesFormationInterne,
                                 &F::CER_ConventionFormation,
                                 &F::CER_ConventionBilanCompetence,
                                 &F::CER_ConventionVAE,
                                 &F::CER_RemunerationBeneficiaires,
                                 &F::CER_AllocationsFormationDIF,
                                 &F::CER_AutresVersementsDepenses,
                                 &F::CER_SalairesDesCDD};

double arrondi(double montant)
{
    return ArrondiDecimales(0, montant) + 0.0; // never "-0"
}

template <typename Champs>
double somme(const F& fiche, const Champs& champs)
{
    double total = 0;
    for (const auto champ : champs)
        total += fiche.*champ;
    return total;
}

// The category that was chosen for him, else that of his status in the agreement: workers,
// employees, technicians, executives.
int categorie(int declaree, const F_RENSSAL& fiche)
{
    if (declaree >= 1 && declaree <= categories)
        return declaree - 1;
    constexpr std::array parStatut{0, 1, 3, 3, 2, 1, 0}; // by TypeCategorie
    const std::size_t statut = fiche.FP_CategorielConvention;
    return statut < parStatut.size() ? parStatut[statut] : 0;
}

// The codes that the declaration knows, of a company's own ones.
class CodesCerfa {
public:
    CodesCerfa()
    {
        for (const F_TABGRH& code : records(openFile<F_TABGRH>(), 1))
            codes_.emplace(cle(code.TG_TypeTable, code.TG_Table),
                           code.TG_.CodeCerfa.text().trimmed());
    }

    // Nothing for an unknown code.
    std::optional<QString> de(int type, const ShortString<10>& code) const
    {
        const auto found = codes_.find(cle(type, code));
        return found == codes_.end() ? std::nullopt : std::optional(found->second);
    }

private:
    static std::pair<int, QString> cle(int type, const ShortString<10>& code)
    {
        return {type, code.text().trimmed()};
    }

    std::map<std::pair<int, QString>, QString> codes_;
};

} // namespace

class TForm2483::Calcul {
public:
    Calcul(TForm2483& forme, const Periode& periode, const Filtre& filtre)
        : f_(forme.fiche), nonDeclares_(forme.nonDeclares), sansBulletin_(forme.sansBulletin),
          periode_(periode), filtre_(filtre)
    {
        nonDeclares_.clear();
        sansBulletin_ = 0;
    }

    bool run(bool dejaSaisie, const std::function<bool()>& avance)
    {
        if (!ChargeParametresDAS(das_))
            return false;
        readSessions();
        readRubriques();
        readEntreprise();
        readEtablissement(dejaSaisie);
        for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
            addSalarie(salarie);
            if (!avance())
                return false;
        }
        constexpr int salairesMinimaux = 120;
        if (salairesMinimaux * smic_ * horaire_ <= masseTotale_)
            f_.CER_NbSalariesMensuelMoyen += intermittents_;
        for (const auto champ : calcules)
            f_.*champ = arrondi(f_.*champ);
        f_.CER_TxParticipationDevForm = 1.6;
        f_.CER_TxParticipationCIF = 0.2;
        f_.CER_TxParticipationProfDIF = 0.5;
        f_.CER_Paiement_Le = DonneDateDuJour();
        return true;
    }

private:
    struct Inscription {
        F_PARTICIPANT fiche;
        bool datee = false; // its session starts in the period
        std::vector<F_PARTICCONVENTIONS> conventions;
    };

    bool datee(const F_FORMATION& session) const
    {
        return !isBefore(session.FO_DateDebut, periode_.debut) &&
               !isBefore(periode_.fin, session.FO_DateDebut);
    }

    QString cerfa(int type, const ShortString<10>& code) const
    {
        return codes_.de(type, code).value_or(QString());
    }

    bool financeParUnTiers(const ShortString<10>& organisme) const
    {
        const auto code = codes_.de(TypeTableGRH::OrganismeFinancement, organisme);
        return code && *code != "EMP";
    }

    // --- The sessions

    void readSessions()
    {
        for (const F_FORMATION& session : records(openFile<F_FORMATION>(), 2)) {
            if (!filtre_(session))
                continue;
            const std::vector<F_PARTICIPANT> participants = participantsDe(session.FO_Code);
            const LignesDeCout couts = coutsDeLaSession(session.FO_Code);
            if (datee(session))
                addCouts(session, couts, participants);
            else // the exercise of its first day leaves it out as well
                report(session, totalDe(couts)[Cout::ReelDeductible], Raison::HorsPeriode);
            const bool collectifParUnTiers = std::ranges::any_of(couts, [&](const auto& ligne) {
                return ligne.collectif && financeParUnTiers(ligne.organisme);
            });
            for (const F_PARTICIPANT& participant : participants) {
                if (departAvantLaSession(participant, session) == 0)
                    addInscription(session, participant, collectifParUnTiers);
            }
        }
    }

    void addConvention(const QString& action, double montant)
    {
        (action == "BC"    ? f_.CER_ConventionBilanCompetence
         : action == "VAE" ? f_.CER_ConventionVAE
                           : f_.CER_ConventionFormation) += montant;
    }

    void report(const F_FORMATION& session, double montant, Raison raison)
    {
        if (arrondi(montant) != 0)
            nonDeclares_.push_back({session.FO_Code, montant, raison});
    }

    void addCouts(const F_FORMATION& session, const LignesDeCout& couts,
                  const std::vector<F_PARTICIPANT>& participants)
    {
        using namespace TypeTableGRH;
        const QString convention = cerfa(TypeConvention, session.FO_TypeConvention);
        const bool conventionnee =
            !session.FO_StageInterne && convention != "HC" && convention != "AUT";
        std::vector<QString> actions;
        double sansAction = 0;
        for (const F_PARTICIPANT& participant : participants) {
            if (!conventionnee)
                break;
            const auto action = codes_.de(TypeAction, participant.PA_TypeDAction);
            if (action)
                actions.push_back(*action);
            for (const LigneDeCout& ligne : coutsDuParticipant(participant.IdPartic)) {
                const double montant = ligne.montants[Cout::ReelIndividuelDeductible];
                if (cerfa(NatureCout, ligne.nature) != "CONVEN")
                    continue;
                if (action)
                    addConvention(*action, montant);
                else
                    sansAction += montant;
            }
        }
        double sansParticipant = 0;
        for (const LigneDeCout& ligne : couts) {
            const QString nature = cerfa(NatureCout, ligne.nature);
            const double montant = ligne.montants[Cout::ReelDeductible];
            if (nature == "REMUNE")
                f_.CER_RemunerationBeneficiaires += montant;
            else if (nature == "AUTDEP")
                f_.CER_AutresVersementsDepenses += montant;
            else if (nature == "CONVEN" && session.FO_StageInterne)
                f_.CER_DepensesFormationInterne += montant;
            else if (nature == "CONVEN" && ligne.collectif) {
                for (const QString& action : actions)
                    addConvention(action, montant / participants.size());
                if (conventionnee && participants.empty())
                    sansParticipant += montant;
                else if (conventionnee)
                    sansAction +=
                        montant * (participants.size() - actions.size()) / participants.size();
            }
        }
        report(session, sansParticipant, Raison::SansParticipant);
        report(session, sansAction, Raison::SansTypeDAction);
    }

    void addInscription(const F_FORMATION& session, const F_PARTICIPANT& participant,
                        bool collectifParUnTiers)
    {
        const auto salaries = fichiers_.add<F_SAL>();
        if (!found(ChercheSalarie(salaries, participant.SA_Matricule)))
            return;
        const F_RENSSAL* personne = readPersonne(*salaries);
        if (!personne || !present(*personne))
            return;
        Inscription& inscription = inscriptions_[participant.SA_Matricule.text()].emplace_back(
            Inscription{participant, datee(session), readParticipation(participant).conventions});
        const int c = categorie(participant.PA_CategorieDeclaration,
                                ficheAuJour(*personne, session.FO_DateDebut));
        for (const F_PARTICCONVENTIONS& convention : inscription.conventions) {
            const auto cadre =
                codes_.de(TypeTableGRH::CadreFonctionnement, convention.PTC_CadreFonctionnement);
            if (!cadre || !inscription.datee)
                continue;
            const double duree = convention.PTC_NbHeures + convention.PTC_NbHeuresHorsTravail;
            if (!horsPlan(*cadre))
                f_.*heures[c] += duree;
            if (*cadre == "DIF")
                f_.*heuresDIF[c] += duree;
            else if (*cadre == "PP")
                f_.CER_DureeActionsPeriodeProf += duree;
        }

        const QString action = cerfa(TypeTableGRH::TypeAction, participant.PA_TypeDAction);
        if ((action != "BC" && action != "VAE") || collectifParUnTiers ||
            std::ranges::any_of(coutsDuParticipant(participant.IdPartic), [&](const auto& ligne) {
                return financeParUnTiers(ligne.organisme);
            }))
            return;
        ++(action == "BC" ? f_.CER_NbBilanCompetenceEmployeur : f_.CER_NbVAEEmployeur);
    }

    static bool horsPlan(const QString& cadre)
    {
        return cadre == "CIF" || cadre == "CP" || cadre == "ALT";
    }

    // --- The employees

    const F_RENSSAL* readPersonne(const F_SAL& salarie)
    {
        return LIRE_SAL(fichiers_, salarie.SA_No_Salarie, LireSal::Fiche)
                   ? &*fichiers_.add<F_RENSSAL>()
                   : nullptr;
    }

    bool present(const F_RENSSAL& personne) const
    {
        return personne.FP_Societe_.DateDEmbauche == 0 || !presencesDe(personne, periode_).empty();
    }

    // Whoever leaves on the last day is no longer there, unless he goes on the day after.
    bool presentALaFin(const F_RENSSAL& personne) const
    {
        const TPresenceSociete presence = sejourDu(personne, periode_.fin).FP_Societe_;
        const DayNumber entree = presence.DateDEmbauche;
        const DayNumber sortie = presence.DateDepart;
        const DayNumber lendemain = addDays(periode_.fin, 1);
        return personne.FP_Societe_.DateDEmbauche == 0 ||
               (entree != 0 &&
                (sortie == 0 || isBefore(periode_.fin, sortie) || isBefore(sortie, entree) ||
                 (sortie == periode_.fin &&
                  !presencesDe(personne, {lendemain, lendemain}).empty())));
    }

    // The items that declare their amount, or their hours of training outside working time: found
    // once for all the employees.
    void readRubriques()
    {
        constexpr Byte dansLaMasse = 4;
        constexpr int horsTempsDeTravail[] = {16, 17};
        constexpr int baseFormationCDD = 2;
        for (const F_RUB& rubrique : records(openFile<F_RUB>(), 1)) {
            const int masse = rubrique.RU_type == 2                   ? 0
                              : rubrique.RU_DasEnPlus2 & dansLaMasse  ? 1
                              : rubrique.RU_DasEnMoins2 & dansLaMasse ? -1
                                                                      : 0;
            const auto marquee = [&](const auto& ensemble) {
                return std::ranges::any_of(horsTempsDeTravail,
                                           [&](int membre) { return ensemble.test(membre); });
            };
            const int allocation =
                marquee(rubrique.RU_AjouterAutres) - marquee(rubrique.RU_SoustraireAutres);
            const int formation =
                rubrique.RU_activite
                    ? sensDeclare(rubrique, Declaration::DadsuTemps, baseFormationCDD)
                    : 0;
            if (masse != 0)
                masse_[rubrique.RU_Rubrique] = masse;
            if (formation != 0)
                formationCDD_[rubrique.RU_Rubrique] = formation;
            if (allocation != 0)
                allocations_[rubrique.RU_Rubrique] = allocation;
        }
        horaire_ = valeurDeConstante("HORAISOC");
        smic_ = valeurDeConstante("SMIC");
    }

    // Whoever came back in the period has several. One who was paid after he left has the last.
    std::vector<F_RENSSAL> sejoursDe(const F_RENSSAL& personne) const
    {
        std::vector<F_RENSSAL> siens = sejoursEntre(personne, periode_);
        if (siens.empty())
            siens.push_back(ficheAuJour(personne, periode_.fin));
        return siens;
    }

    void addSalarie(const F_SAL& salarie)
    {
        constexpr int colonneNombre = 0;
        constexpr int colonneMontant = 3;
        const F_RENSSAL* lue = readPersonne(salarie);
        if (!lue)
            return;
        const F_RENSSAL personne = *lue;
        const std::vector<F_RENSSAL> sejours = sejoursDe(personne);
        const int c = categorie(sejours.back().FP_FORM_CategorieDeclaration, sejours.back());
        const bool femme = personne.FP_Identite_.Civilite != 0;
        if (presentALaFin(personne))
            ++(f_.*(femme ? femmes : hommes)[c]);
        if (present(personne))
            compteFormations(salarie, c, femme);

        paie_.read(salarie, periode_);
        const auto somme = [&](const std::map<int, int>& rubriques, int colonne,
                               const HistoriqueDePaie::Filtre& filtre = {}) {
            double total = 0;
            for (const auto& [rubrique, sens] : rubriques)
                total += sens * paie_.rubrique(rubrique, colonne, periode_, filtre);
            return total;
        };
        bool manque = false;
        for (std::size_t rang = 0; rang < sejours.size(); ++rang) {
            // The last payslip of a stay may be closed after his return.
            const auto paieCeSejour = [&](const F_HAFF& bulletin) {
                const auto startsBy = [&](const F_RENSSAL& sejour) {
                    return !isBefore(bulletin.HA_FinPaiement, sejour.FP_Societe_.DateDEmbauche);
                };
                return (rang == 0 || startsBy(sejours[rang])) &&
                       (rang + 1 == sejours.size() || !startsBy(sejours[rang + 1]));
            };
            const auto masseDe = [&](const HistoriqueDePaie::Filtre& filtre) {
                double masse = somme(masse_, colonneMontant, filtre);
                for (const BulletinPaye& bulletin : paie_.bulletins()) {
                    if (!filtre(bulletin.affectation))
                        continue;
                    for (const auto& [numero, valeur] : bulletin.cumuls)
                        masse += sensNonDeduit(*das_, numero) * valeur;
                }
                return masse;
            };
            const Periode manquants = joursSansBulletin(sejours[rang], periode_);
            manque |= !isBefore(manquants.fin, manquants.debut);
            addMasse(sejours[rang], masseDe(paieCeSejour), paieCeSejour);
            if (formationCDD_.empty())
                continue;
            // Those of another program have no such contribution.
            if (doitLaFormation(sejours[rang]))
                f_.CER_SalairesDesCDD += masseDe([&](const F_HAFF& bulletin) {
                    return paieCeSejour(bulletin) && isRepris(bulletin);
                });
            for (const auto& [rubrique, sens] : formationCDD_)
                f_.CER_SalairesDesCDD +=
                    sens * paie_.assietteDue(rubrique, periode_, [&](const F_HAFF& bulletin) {
                        return paieCeSejour(bulletin) && !isRepris(bulletin);
                    });
        }
        sansBulletin_ += manque;
        f_.CER_NbHeuresAllocation += somme(allocations_, colonneNombre);
        f_.CER_AllocationsFormationDIF += somme(allocations_, colonneMontant);
        f_.*heuresOuvertes[c] += difOuvert(salarie, personne);
    }

    // As a fixed term whose kind is one of the standard plan's.
    bool doitLaFormation(const F_RENSSAL& sejour) const
    {
        const auto natures = openFile<F_TAB>();
        const bool known =
            TABLE_ChercheCode(natures, TypeTable::NatureContrat, sejour.FP_Contrat_.Nature);
        const QString bilan = known ? natures->TA_CodeBilanSocial.text().trimmed() : QString();
        return bilan == "1" || bilan == "3";
    }

    void addMasse(const F_RENSSAL& sejour, double masse, const HistoriqueDePaie::Filtre& filtre)
    {
        const auto contrats = fichiers_.add<F_TAB>();
        QString code = "0";
        bool cdd = false;
        if (TABLE_ChercheCode(contrats, TypeTable::NatureContrat, sejour.FP_Contrat_.Nature)) {
            const QString declare = contrats->TA_CodeCerfa2483.text().trimmed().left(2);
            code = declare.isEmpty() ? code : declare;
            cdd = contrats->TA_NatureDeContrat == 1;
        }
        const auto parmi = [&](std::initializer_list<const char*> exclus) {
            return std::ranges::any_of(exclus, [&](const char* exclu) { return code == exclu; });
        };
        // Without a contribution of its own that says who owes it.
        if (formationCDD_.empty() && cdd && !parmi({"1", "2", "5", "6", "7", "10"}))
            f_.CER_SalairesDesCDD += masse;
        if (!parmi({"1", "2", "3", "10"}))
            f_.CER_MontantDesSalarairesVerses += masse;
        masseTotale_ += masse;

        const int numero = code.toInt();
        if ((numero >= 1 && numero <= 3) || (numero >= 5 && numero <= 11))
            return;
        const int emploi = sejour.FP_DAS_.Cipdz;
        if (emploi == 0 || emploi == 2)
            f_.CER_NbSalariesMensuelMoyen += effectif(sejour, filtre);
        else if (emploi == 1 || emploi == 3)
            intermittents_ += effectif(sejour, filtre);
    }

    // His part of a full-time employee over the period.
    double effectif(const F_RENSSAL& sejour, const HistoriqueDePaie::Filtre& filtre)
    {
        constexpr int tempsPartiel = 2;
        const TPresenceSociete& dates = sejour.FP_Societe_;
        if (dates.DateDEmbauche != 0 && !estPresent(dates, periode_))
            return 0;
        double base = 1;
        if (sejour.FP_DAS_.Cipdz == tempsPartiel) {
            const double collectif = horaireCollectif(sejour.FP_Etab_.Code);
            base = collectif == 0 ? 0 : heuresDuContrat(filtre) / collectif;
        }
        const DayNumber debut = isBefore(periode_.debut, dates.DateDEmbauche)
                                    ? dates.DateDEmbauche.get()
                                    : periode_.debut;
        const DayNumber fin = dates.DateDepart != 0 && isBefore(dates.DateDepart, periode_.fin)
                                  ? dates.DateDepart.get()
                                  : periode_.fin;
        const int jours = daysBetween(periode_.debut, periode_.fin);
        return jours <= 0 ? 0 : base * daysBetween(debut, fin) / jours;
    }

    // Those of the last month that the payslips pay.
    double heuresDuContrat(const HistoriqueDePaie::Filtre& filtre) const
    {
        double heures = 0;
        for (const BulletinPaye& bulletin : paie_.bulletins()) {
            if (!filtre(bulletin.affectation))
                continue;
            const CalendarDate date = DateDepuisJour(bulletin.affectation.HA_Date);
            heures = paie_.cumul(Cumul::HoraireContrat, periodOfMonths(date.mois, date.annee, 1),
                                 filtre);
        }
        return heures;
    }

    double valeurDeConstante(const QString& code)
    {
        return valeurDeLaSociete(donnees_, code, {periode_.fin, periode_.fin}).value_or(0);
    }

    double horaireCollectif(const ShortString<5>& code)
    {
        const auto etablissements = fichiers_.add<F_ETA>();
        if (!ChercheEtablissement(etablissements, code))
            return horaire_;
        const Operand& collectif = etablissements->ET_HeureCollectif;
        const double heures =
            collectif.isCode() ? valeurDeConstante(collectif.code().text()) : collectif.value();
        return heures != 0 ? heures : horaire_;
    }

    // Each of these counts him once.
    void compteFormations(const F_SAL& salarie, int c, bool femme)
    {
        bool forme = false;
        bool dif = false;
        bool professionnalise = false;
        bool alloue = false;
        const auto siennes = inscriptions_.find(salarie.SA_Matricule.text());
        if (siennes == inscriptions_.end())
            return;
        for (const Inscription& inscription : siennes->second) {
            for (const F_PARTICCONVENTIONS& convention : inscription.conventions) {
                const auto cadre = codes_.de(TypeTableGRH::CadreFonctionnement,
                                             convention.PTC_CadreFonctionnement);
                forme |= cadre && !horsPlan(*cadre);
                dif |= cadre && *cadre == "DIF";
                professionnalise |= cadre && *cadre == "PP";
                alloue |= inscription.datee && convention.PTC_NbHeuresHorsTravail != 0;
            }
        }
        f_.*(femme ? femmesFormees : hommesFormes)[c] += forme;
        f_.*salariesDIF[c] += dif;
        f_.CER_NbPersonnesPeriodeProf += professionnalise;
        f_.CER_NbSalariesAllocation += alloue;
    }

    // What he has now, less what he has earned since the end of the period.
    double difOuvert(const F_SAL& salarie, const F_RENSSAL& personne)
    {
        const double reste = personne.FP_DIF_.DIFResteAPrendre;
        const DayNumber fin = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
        if (!isBefore(periode_.fin, fin))
            return reste;
        const Periode depuis{addDays(periode_.fin, 1), fin};
        paie_.read(salarie, depuis);
        return reste - paie_.cumul(Cumul::FormationAcquise, depuis) +
               paie_.cumul(Cumul::FormationPrise, depuis);
    }

    // --- Who declares

    template <typename Adresse>
    static QString ville(const Adresse& adresse)
    {
        return (adresse.CodePostal.text().trimmed() + ' ' + adresse.Commune.text()).trimmed();
    }

    // As the company's parameters have it, until something else is typed.
    void readEntreprise()
    {
        if (!f_.CER_NomEntreprise.isBlank())
            return;
        const F_PSC& societe = parametresSociete();
        f_.CER_NomEntreprise = societe.PS_Raison.text();
        f_.CER_EntAdresse1 = societe.PS_Adr.Rue1.text();
        f_.CER_EntAdresse2 = societe.PS_Adr.Rue2.text();
        f_.CER_EntCP_Et_Commune = ville(societe.PS_Adr);
    }

    void readEtablissement(bool dejaSaisie)
    {
        const auto etablissements = openFile<F_ETA>();
        if (!ChercheEtablissement(etablissements, parametresSociete().ET_Etablissement))
            return;
        const F_ETA& e = *etablissements;
        if (!dejaSaisie) {
            f_.CER_IdentificationDest = e.ET_Intitule.text();
            f_.CER_DestAdresse1 = e.ET_Adr.Rue1.text();
            f_.CER_DestAdresse2 = e.ET_Adr.Rue2.text();
            f_.CER_DestCP_Et_Commune = ville(e.ET_Adr);
            f_.CER_SIREN = e.ET_SIREN.text();
            f_.CER_NIC = e.ET_NIC.text();
            f_.CER_CodeAPE = e.ET_APE.text();
            f_.CER_CodeNAF2008 = e.ET_CodeNAF2008.text();
        }
        if (f_.CER_NomEntreprise.isBlank()) {
            const F_PSC& societe = parametresSociete();
            const auto& siege = societe.PS_Adr.Commune.isBlank() ? e.ET_Adr : societe.PS_Adr;
            f_.CER_NomEntreprise = societe.PS_Raison.text();
            f_.CER_EntAdresse1 = siege.Rue1.text();
            f_.CER_EntAdresse2 = siege.Rue2.text();
            f_.CER_EntCP_Et_Commune = ville(siege);
        }
        f_.CER_Paiement_A = e.ET_Adr.Commune.text();
        const QString ancienne =
            (e.ZR_ET_Fil3.Rue1.text() + ' ' + e.ZR_ET_Fil3.Rue2.text()).trimmed();
        if (!ancienne.isEmpty()) {
            f_.CER_Modifications1 = e.ET_Intitule.text();
            f_.CER_Modifications2 = ancienne;
            f_.CER_Modifications3 = ville(e.ZR_ET_Fil3);
        }
        const QString nic = e.ZR_ET_Filler2.text().trimmed();
        if (!nic.isEmpty())
            f_.CER_Modifications3 = f_.CER_Modifications3.isEmpty()
                                        ? "NIC : " + nic
                                        : f_.CER_Modifications3.text() + " - NIC : " + nic;
    }

    F_CERFA2483& f_;
    std::vector<CoutNonDeclare>& nonDeclares_;
    int& sansBulletin_;
    const Periode periode_;
    const Filtre& filtre_;
    const CodesCerfa codes_;
    const File<F_DAS0> das_ = openFile<F_DAS0>();
    TBaseF fichiers_;
    HistoriqueDePaie paie_;                                    // of the employee being counted
    std::map<QString, std::vector<Inscription>> inscriptions_; // by employee
    std::map<int, int> masse_;                                 // items, with their sign
    std::map<int, int> allocations_;
    std::map<int, int> formationCDD_; // whose base is the pay of fixed terms
    double horaire_ = 0;
    double smic_ = 0;
    DonneesDePaie donnees_;
    double masseTotale_ = 0;
    double intermittents_ = 0;
};

bool TForm2483::Calcule(const Periode& periode, const Filtre& filtre,
                        const std::function<bool()>& avance)
{
    const ReadGuard reads;
    const bool dejaSaisie = Consulte();
    const F_CERFA2483 saisie = fiche;
    fiche = {};
    // The identity comes first in the record, up to the average headcount.
    const auto bytes = [](const F_CERFA2483& f) { return reinterpret_cast<const Byte*>(&f); };
    std::copy(bytes(saisie), reinterpret_cast<const Byte*>(&saisie.CER_NbSalariesMensuelMoyen),
              reinterpret_cast<Byte*>(&fiche));
    fiche.NoEnreg = 0;
    derivees = {};
    fiche.CER_DateDebut = periode.debut;
    fiche.CER_DateFin = periode.fin;
    fiche.CER_Annee = Int16(DateDepuisJour(periode.debut).annee);
    if (!Calcul(*this, periode, filtre).run(dejaSaisie, avance) || reads.failed())
        return false;
    CalculeTotaux();
    CalculeMontants(true);
    return true;
}

bool TForm2483::Consulte()
{
    const auto fichier = openFile<F_CERFA2483>();
    const bool lue = hasRecord(SPREMIERE(fichier, 0));
    fiche = *fichier;
    CalculeTotaux();
    CalculeMontants(false);
    return lue;
}

bool TForm2483::Enregistre() const
{
    const auto fichier = openFile<F_CERFA2483>();
    Transaction transaction;
    for (const F_CERFA2483& ancienne : records(fichier, 0)) {
        static_cast<void>(ancienne);
        if (!written(SDETRUIRE(fichier)))
            return false;
    }
    *fichier = fiche;
    fichier->NoEnreg = 0;
    return written(SCREER(fichier)) && transaction.commit();
}

void TForm2483::CalculeTotaux()
{
    derivees.hommes = int(somme(fiche, hommes));
    derivees.femmes = int(somme(fiche, femmes));
    derivees.hommesFormes = int(somme(fiche, hommesFormes));
    derivees.femmesFormees = int(somme(fiche, femmesFormees));
    derivees.heures = somme(fiche, heures);
    derivees.salariesDIF = int(somme(fiche, salariesDIF));
    derivees.heuresDIF = somme(fiche, heuresDIF);
    derivees.heuresOuvertesDIF = somme(fiche, heuresOuvertes);
}

void TForm2483::CalculeMontants(bool recalculeExterne)
{
    F_CERFA2483& f = fiche;
    Derivees& d = derivees;
    const double masse = f.CER_MontantDesSalarairesVerses;
    d.cifDu = arrondi(masse * f.CER_TxParticipationCIF / 100);
    d.soldeCIF = d.cifDu - f.CER_VersementsOrganismeCIF;
    d.profDu = arrondi(masse * f.CER_TxParticipationProfDIF / 100);
    d.soldeProf = d.profDu - f.CER_VersementsOrganismeProfDIF;
    d.report2 = f.CER_ExcedentReport_2a - f.CER_ExcedentReport_3c;
    d.report3 = f.CER_ExcedentReport_2b - f.CER_ExcedentReport_3d;
    d.reports = d.report2 + d.report3 + f.CER_ExcedentReport_4e;
    d.participationDue = arrondi(masse * f.CER_TxParticipationDevForm / 100);
    if (recalculeExterne)
        f.CER_TotalDepensesFormationExt =
            f.CER_ConventionFormation + f.CER_ConventionBilanCompetence + f.CER_ConventionVAE;
    d.versementsOrganismes = f.CER_VersementsOrganismeCIF + f.CER_VersementsOrganismeProfDIF;
    d.depenses = f.CER_DepensesFormationInterne + f.CER_TotalDepensesFormationExt +
                 f.CER_RemunerationBeneficiaires + f.CER_AllocationsFormationDIF +
                 d.versementsOrganismes + f.CER_VersementsCompOrgCIFDIF +
                 f.CER_AutresVersementsOrganisme + f.CER_AutresVersementsDepenses -
                 f.CER_SubventionsPubliques;
    d.excedent = std::max(d.depenses - d.participationDue, 0.0);
    d.insuffisance = std::max(d.participationDue - d.depenses, 0.0);
    d.insuffisanceApresReport = std::max(d.insuffisance - d.reports, 0.0);
    d.cddDu = arrondi(f.CER_SalairesDesCDD / 100);
    d.soldeCDD = d.cddDu - f.CER_VersementsOrganismeCIFCDD;
    d.majoration = f.CER_Attestation951_8 == 2 ? arrondi(d.participationDue / 2) : 0;
    d.sousTotalTresor = d.soldeCIF + d.insuffisanceApresReport + 2 * d.soldeCDD;
    d.totalTresor = d.soldeProf + f.CER_VersementRegul3112 + d.majoration + d.sousTotalTresor +
                    f.CER_InsuffDeVrsmtAuFdsParitSPP;
}

bool TForm2483::EstComplete() const
{
    const auto rempli = [](const auto&... textes) { return (!textes.isBlank() && ...); };
    return fiche.CER_Annee != 0 && fiche.CER_DateDebut != 0 && fiche.CER_DateFin != 0 &&
           rempli(fiche.CER_NomEntreprise, fiche.CER_EntCP_Et_Commune, fiche.CER_IdentificationDest,
                  fiche.CER_DestCP_Et_Commune, fiche.CER_SIE, fiche.CER_SIREN, fiche.CER_NIC,
                  fiche.CER_CodeAPE, fiche.CER_CodeNAF2008);
}

} // namespace ravo
