#include "core/payroll/constants/event_records.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/event_values.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/runtime/interaction.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int LongestJournalLine = 80;

std::vector<F_GHRSAL> collect(const File<F_GHRSAL>& evenements, int index, Day F_GHRSAL::*date,
                              DayNumber last)
{
    std::vector<F_GHRSAL> collected;
    for (const F_GHRSAL& evenement : recordsOf(evenements, index, &F_GHRSAL::SA_No_Salarie)) {
        if (evenement.*date > last)
            break;
        collected.push_back(avecSesMinutes(evenement));
    }
    return collected;
}

} // namespace

bool hasFixedValue(const F_GHRSAL& evenement)
{
    using namespace EtatEvenement;
    return std::ranges::any_of(std::array{Impose, HeuresCalculees, JoursCalcules, CreeParLot},
                               [&](int flag) { return evenement.EV_FlagsControl.test(flag); });
}

double valeurEvenement(const F_GHRSAL& evenement)
{
    const bool typed = !isValued(evenement) && evenement.EV_Valeur == 0;
    return typed && !evenement.CT_Nombre.isCode() ? evenement.CT_Nombre.value()
                                                  : evenement.EV_Valeur.get();
}

bool gardeSaValeur(const F_GHRSAL& evenement, const F_GHR& nature)
{
    return (isGenerated(evenement) || estUneIntervention(evenement)) &&
           nature.NE_BaseDeCalcul.test(OptionNature::ValeurConservee);
}

bool estUneIntervention(const F_GHRSAL& evenement)
{
    return !isGenerated(evenement) && evenement.EV_FlagsControl.test(EtatEvenement::Importe) &&
           evenement.EV_FlagsControl.test(EtatEvenement::JourConfirme) &&
           evenement.NE_CodeNature == parametresTemps().NatureHTrav;
}

double valeurDuJour(DonneesDePaie& donnees, const F_GHRSAL& evenement, DayNumber jour)
{
    const int days = daysBetween(evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin) + 1;
    if (days <= 1 || (evenement.EV_NombreParJour && !isValued(evenement)))
        return valeurEvenement(evenement);
    if (!evenement.EV_NombreParJour)
        return valeurEvenement(evenement) / days;
    double sum = 0;
    for (const F_VALEURSGHRSAL& ligne : valorisationsDe(donnees, evenement))
        sum += isLigneDuJour(ligne) && ligne.VG_DateValeur == jour ? ligne.VG_Valeur.get() : 0;
    return sum;
}

const ParametresTemps& parametresTemps()
{
    return SocieteCourante->DonneParforGHR()->PG_.GHR_ParametresGeneraux;
}

bool uneNatureAgitSurLeBulletin(DonneesDePaie& donnees)
{
    return agitSurLeBulletin(nullptr) ||
           std::ranges::any_of(donnees.natures(), &F_GHR::NE_ImpactDirect);
}

QString commentaireParDefaut(const F_GHR& nature)
{
    return nature.NE_CommentaireParDefaut.isEmpty()
               ? nature.NE_Intitule.text().left(nature.NE_CommentaireParDefaut.capacity)
               : nature.NE_CommentaireParDefaut.text();
}

void giveNatureTo(F_GHRSAL& evenement, const F_GHR& nature)
{
    evenement.NE_CodeNature = nature.NE_Code;
    evenement.CT_Nombre = nature.NE_NombreDefaut;
    evenement.CT_Nombre.flags &= Byte(~Operand::Entered);
    evenement.TA_Motif = nature.TA_MotifArret;
    evenement.EV_Commentaire = commentaireParDefaut(nature);
    evenement.EV_UniteCaisseCP = nature.NE_UniteCaisseCP;
}

ShortString<4> natureDeLaConstante(const F_CST& constante)
{
    return constante.CT_Constante1.code().text();
}

const F_ACUMULERGHR* premiereRubrique(DonneesDePaie& donnees, const ShortString<4>& nature)
{
    for (const F_ACUMULERGHR& cible : donnees.accumulations(nature)) {
        if (cible.ACG_Type == VersRubrique)
            return &cible;
    }
    return nullptr;
}

const F_RUB* rubriqueAlimentee(DonneesDePaie& donnees, int code, int element)
{
    const F_RUB* rubrique = donnees.rubrique(code);
    if (!rubrique || !acceptsEvents(RubriqueCotisation, 0, Element(element))) {
        bip_erreur();
        return nullptr;
    }
    return acceptsEvents(rubrique->RU_type, rubrique->RU_Formule, Element(element)) ? rubrique
                                                                                    : nullptr;
}

int sensDeLAccumulation(const F_ACUMULERGHR& cible)
{
    const int operation = cible.ACG_Operation;
    if (cible.ACG_Type == VersCumul)
        return (operation == AjouteAuCumul) - (operation == SoustraitDuCumul);
    return (operation == AjouteALaRubrique) - (operation == SoustraitDeLaRubrique);
}

const F_ACUMULERGHR* accumulationDe(DonneesDePaie& donnees, const F_VALEURSGHRSAL& ligne)
{
    for (const F_ACUMULERGHR& cible : donnees.accumulations(ligne.VG_Nature)) {
        if (cible.ACG_Type == ligne.VG_Type && cible.ACG_Rubrique == ligne.VG_Rubrique &&
            cible.ACG_Constante == ligne.VG_Constante)
            return &cible;
    }
    return nullptr;
}

std::vector<F_GHRSAL> evenementsValides(const File<F_GHRSAL>& evenements, int salarie,
                                        DayNumber debut, DayNumber fin)
{
    PrepareCleEvenementValidite(*evenements, salarie, debut, 0);
    return collect(evenements, IndexEvenement::Validite, &F_GHRSAL::EV_DateValidite, fin);
}

std::vector<F_GHRSAL> evenementsFinissant(const File<F_GHRSAL>& evenements, int salarie,
                                          Periode periode)
{
    PrepareCleEvenementPeriode(*evenements, salarie, periode.debut, 0);
    return collect(evenements, IndexEvenement::Periode, &F_GHRSAL::EV_PeriodeFin, periode.fin);
}

bool aDesEvenements(const File<F_GHRSAL>& evenements, int salarie, DayNumber debut)
{
    PrepareCleEvenementPeriode(*evenements, salarie, debut, 0);
    auto siens = recordsOf(evenements, IndexEvenement::Periode, &F_GHRSAL::SA_No_Salarie);
    return siens.begin() != siens.end();
}

std::vector<F_GHRSAL> evenementsDeLaPeriode(const File<F_GHRSAL>& evenements, int salarie,
                                            Periode periode)
{
    auto collected = evenementsFinissant(evenements, salarie, {periode.debut, DateSansFin});
    std::erase_if(collected, [&](const F_GHRSAL& e) {
        return isCancelled(e) || e.EV_PeriodeDebut == 0 || e.EV_PeriodeDebut > periode.fin;
    });
    return collected;
}

std::vector<F_GHRSAL> evenementsDuJour(const File<F_GHRSAL>& evenements, int salarie,
                                       const ShortString<4>& nature, DayNumber jour)
{
    PrepareCleEvenement(*evenements, salarie, nature, jour, 0);
    std::vector<F_GHRSAL> collected;
    for (const F_GHRSAL& evenement :
         recordsOf(evenements, IndexEvenement::Nature, &F_GHRSAL::SA_No_Salarie,
                   &F_GHRSAL::NE_CodeNature, &F_GHRSAL::EV_PeriodeDebut))
        collected.push_back(avecSesMinutes(evenement));
    return collected;
}

std::vector<F_VALEURSGHRSAL> valorisationsDe(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    const auto valorisations = donnees.file<F_VALEURSGHRSAL>();
    PrepareCleValorisationEvenement(*valorisations, evenement.IdGHrSal, evenement.NE_CodeNature);
    std::vector<F_VALEURSGHRSAL> lignes;
    for (const F_VALEURSGHRSAL& ligne :
         recordsOf(valorisations, 1, &F_VALEURSGHRSAL::EV_IdGHrSal, &F_VALEURSGHRSAL::VG_Nature))
        lignes.push_back(ligne);
    return lignes;
}

bool isLigneDuJour(const F_VALEURSGHRSAL& ligne)
{
    return ligne.VG_Type == VersCumul && ligne.VG_Constante == 0 && ligne.VG_Rubrique == 0;
}

double EVT_SommeValorisations(DonneesDePaie& donnees, const F_GHRSAL& evenement, int type,
                              int cumul, int rubrique)
{
    double sum = 0;
    for (const F_VALEURSGHRSAL& ligne : valorisationsDe(donnees, evenement)) {
        if (ligne.VG_Type == type && ligne.VG_Constante == cumul && ligne.VG_Rubrique == rubrique)
            sum += ligne.VG_Valeur;
    }
    return sum;
}

bool EVT_SupprimeEvenement(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    const auto evenements = donnees.file<F_GHRSAL>();
    *evenements = evenement;
    return SupprimeEvenementArret(evenements, donnees.file<F_VALEURSGHRSAL>());
}

bool saveEvent(ContexteEvaluation& contexte, const RecordFile& file)
{
    if (written(file.recordNumber() != 0 ? SMODIFIER(file) : SCREER(file)))
        return true;
    contexte.reportEcritureRefusee(file);
    return false;
}

bool hasJournal(const ContexteEvaluation& contexte)
{
    return contexte.lot && contexte.lot->imprime;
}

void setGenreDeLigne(const ContexteEvaluation& contexte, std::uint64_t genre)
{
    if (contexte.lot)
        contexte.lot->genreDeLigne = genre;
}

void EVT_AjouteLigneJournal(ContexteEvaluation& contexte, std::uint64_t genre, const QString& texte)
{
    setGenreDeLigne(contexte, genre);
    contexte.journal.print(texte.left(LongestJournalLine));
}

} // namespace ravo
