#include "core/payroll/training/declared_training.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/training/declaration_columns.h"
#include "core/runtime/amounts.h"

namespace ravo {

using namespace Declaration2483;

namespace {

std::pair<int, QString> cle(int type, const ShortString<10>& code)
{
    return {type, code.text().trimmed()};
}

// Training that is no part of the company's own plan.
bool isHorsPlan(const QString& cadre)
{
    return cadre == "CIF" || cadre == "CP" || cadre == "ALT";
}

} // namespace

CodesCerfa::CodesCerfa()
{
    for (const F_TABGRH& code : records(openFile<F_TABGRH>(), 1))
        codes_.emplace(cle(code.TG_TypeTable, code.TG_Table), code.TG_.CodeCerfa.text().trimmed());
}

std::optional<QString> CodesCerfa::de(int type, const ShortString<10>& code) const
{
    const auto found = codes_.find(cle(type, code));
    return found == codes_.end() ? std::nullopt : std::optional(found->second);
}

bool estDeclare(const F_RENSSAL& personne, const Periode& periode)
{
    return personne.FP_Societe_.DateDEmbauche == 0 || !presencesDe(personne, periode).empty();
}

bool FormationsDeclarees::isDatee(const F_FORMATION& session) const
{
    return !isBefore(session.FO_DateDebut, periode_.debut) &&
           !isBefore(periode_.fin, session.FO_DateDebut);
}

QString FormationsDeclarees::cerfa(int type, const ShortString<10>& code) const
{
    return codes_.de(type, code).value_or(QString());
}

bool FormationsDeclarees::financeParUnTiers(const LigneDeCout& ligne) const
{
    const auto code = codes_.de(TypeTableGRH::OrganismeFinancement, ligne.organisme);
    return code && *code != "EMP";
}

void FormationsDeclarees::read(const TForm2483::Filtre& filtre,
                               std::vector<TForm2483::CoutNonDeclare>& nonDeclares)
{
    using enum TForm2483::Raison;
    for (const F_FORMATION& session : records(openFile<F_FORMATION>(), 2)) {
        if (!filtre(session))
            continue;
        const auto report = [&](double montant, TForm2483::Raison raison) {
            if (ArrondiDecimales(0, montant) != 0)
                nonDeclares.push_back({session.FO_Code, montant, raison});
        };
        const std::vector<F_PARTICIPANT> participants = participantsDe(session.FO_Code);
        const LignesDeCout couts = coutsDeLaSession(session.FO_Code);
        if (isDatee(session)) {
            Conventions conventions = addConventions(session, participants);
            addCouts(session, couts, conventions);
            report(conventions.sansParticipant, SansParticipant);
            report(conventions.sansAction, SansTypeDAction);
        } else { // the exercise of its first day leaves it out as well
            report(totalDe(couts)[Cout::ReelDeductible], HorsPeriode);
        }
        const bool collectifParUnTiers = std::ranges::any_of(
            couts, [&](const auto& ligne) { return ligne.collectif && financeParUnTiers(ligne); });
        for (const F_PARTICIPANT& participant : participants) {
            if (departAvantLaSession(participant, session) == 0)
                addParticipant(session, participant, collectifParUnTiers);
        }
    }
}

FormationsDeclarees::Conventions
FormationsDeclarees::addConventions(const F_FORMATION& session,
                                    const std::vector<F_PARTICIPANT>& participants)
{
    using namespace TypeTableGRH;
    const QString type = cerfa(TypeConvention, session.FO_TypeConvention);
    Conventions conventions{.declarees = !session.FO_StageInterne && type != "HC" && type != "AUT",
                            .participants = participants.size()};
    if (!conventions.declarees)
        return conventions;
    for (const F_PARTICIPANT& participant : participants) {
        const auto action = codes_.de(TypeAction, participant.PA_TypeDAction);
        if (action)
            conventions.actions.push_back(*action);
        for (const LigneDeCout& ligne : coutsDuParticipant(participant.IdPartic)) {
            const double montant = ligne.montants[Cout::ReelIndividuelDeductible];
            if (cerfa(NatureCout, ligne.nature) != "CONVEN")
                continue;
            if (action)
                addConvention(*action, montant);
            else
                conventions.sansAction += montant;
        }
    }
    return conventions;
}

void FormationsDeclarees::addConvention(const QString& action, double montant)
{
    (action == "BC"    ? f_.CER_ConventionBilanCompetence
     : action == "VAE" ? f_.CER_ConventionVAE
                       : f_.CER_ConventionFormation) += montant;
}

// Each participant has the same share of it.
void FormationsDeclarees::addCollectif(Conventions& conventions, double montant)
{
    const std::size_t participants = conventions.participants;
    for (const QString& action : conventions.actions)
        addConvention(action, montant / participants);
    if (!conventions.declarees)
        return;
    if (participants == 0)
        conventions.sansParticipant += montant;
    else
        conventions.sansAction +=
            montant * (participants - conventions.actions.size()) / participants;
}

void FormationsDeclarees::addCouts(const F_FORMATION& session, const LignesDeCout& couts,
                                   Conventions& conventions)
{
    for (const LigneDeCout& ligne : couts) {
        const QString nature = cerfa(TypeTableGRH::NatureCout, ligne.nature);
        const double montant = ligne.montants[Cout::ReelDeductible];
        if (nature == "REMUNE")
            f_.CER_RemunerationBeneficiaires += montant;
        else if (nature == "AUTDEP")
            f_.CER_AutresVersementsDepenses += montant;
        else if (nature == "CONVEN" && session.FO_StageInterne)
            f_.CER_DepensesFormationInterne += montant;
        else if (nature == "CONVEN" && ligne.collectif)
            addCollectif(conventions, montant);
    }
}

void FormationsDeclarees::addParticipant(const F_FORMATION& session,
                                         const F_PARTICIPANT& participant, bool collectifParUnTiers)
{
    TBaseF fichiers;
    const auto salaries = fichiers.add<F_SAL>();
    if (!found(ChercheSalarie(salaries, participant.SA_Matricule)) ||
        !LIRE_SAL(fichiers, salaries->SA_No_Salarie, LireSal::Fiche))
        return;
    const F_RENSSAL& personne = *fichiers.add<F_RENSSAL>();
    if (!estDeclare(personne, periode_))
        return;
    const Suivie& suivie = suivies_[participant.SA_Matricule.text()].emplace_back(
        Suivie{isDatee(session), conventionsDe(participant.IdPartic)});
    if (suivie.datee)
        addHeures(suivie, categorie(participant.PA_CategorieDeclaration,
                                    ficheAuJour(personne, session.FO_DateDebut)));

    const QString action = cerfa(TypeTableGRH::TypeAction, participant.PA_TypeDAction);
    if ((action != "BC" && action != "VAE") || collectifParUnTiers ||
        std::ranges::any_of(coutsDuParticipant(participant.IdPartic),
                            [&](const auto& ligne) { return financeParUnTiers(ligne); }))
        return;
    ++(action == "BC" ? f_.CER_NbBilanCompetenceEmployeur : f_.CER_NbVAEEmployeur);
}

void FormationsDeclarees::addHeures(const Suivie& suivie, int colonne)
{
    for (const F_PARTICCONVENTIONS& convention : suivie.conventions) {
        const auto cadre =
            codes_.de(TypeTableGRH::CadreFonctionnement, convention.PTC_CadreFonctionnement);
        if (!cadre)
            continue;
        const double duree = convention.PTC_NbHeures + convention.PTC_NbHeuresHorsTravail;
        if (!isHorsPlan(*cadre))
            f_.*heures[colonne] += duree;
        if (*cadre == "DIF")
            f_.*heuresDIF[colonne] += duree;
        else if (*cadre == "PP")
            f_.CER_DureeActionsPeriodeProf += duree;
    }
}

void FormationsDeclarees::compteSalarie(const F_SAL& salarie, int colonne, bool femme)
{
    const auto siennes = suivies_.find(salarie.SA_Matricule.text());
    if (siennes == suivies_.end())
        return;
    bool forme = false;
    bool dif = false;
    bool professionnalise = false;
    bool alloue = false;
    for (const Suivie& suivie : siennes->second) {
        for (const F_PARTICCONVENTIONS& convention : suivie.conventions) {
            const auto cadre =
                codes_.de(TypeTableGRH::CadreFonctionnement, convention.PTC_CadreFonctionnement);
            forme |= cadre && !isHorsPlan(*cadre);
            dif |= cadre && *cadre == "DIF";
            professionnalise |= cadre && *cadre == "PP";
            alloue |= suivie.datee && convention.PTC_NbHeuresHorsTravail != 0;
        }
    }
    f_.*(femme ? femmesFormees : hommesFormes)[colonne] += forme;
    f_.*salariesDIF[colonne] += dif;
    f_.CER_NbPersonnesPeriodeProf += professionnalise;
    f_.CER_NbSalariesAllocation += alloue;
}

} // namespace ravo
