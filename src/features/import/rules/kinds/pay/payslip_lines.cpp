#include "features/import/rules/kinds/pay/payslip_lines.h"

#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/payroll/calculation/item_labels.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/loans/advances.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "features/import/rules/kinds/records/field_checks.h"
#include "features/import/rules/report.h"

namespace ravo {
namespace {

using namespace ErreurImportation;

template <typename R>
const R& lu(const LigneDeFiche& ligne)
{
    return *reinterpret_cast<const R*>(ligne.octets.data());
}

// --- A line of the payslip

// In the order of Element; nothing in the place of Element::Assiette.
std::array<const Operand*, 12> operandesDe(const F_COTSAL& ligne)
{
    const auto& r = ligne.CB_Rub_;
    const auto& e = r.Elements_;
    return {&e.Nombre,  &e.BaseDeCalcul, &e.TauxSalarial, &e.MontantSal, &e.TauxPat, &e.MontantPat,
            &r.Plafond, &r.Plancher,     &r.RapportTB,    &r.RapportTC,  nullptr,    &r.Base};
}

std::vector<ValeurDonnee> elementsDonnes(const F_COTSAL& ligne)
{
    std::vector<ValeurDonnee> donnes;
    const auto operandes = operandesDe(ligne);
    for (int i = 0; i < std::ssize(operandes); ++i) {
        if (operandes[i] && operandes[i]->isEntered())
            donnes.push_back({FicheDePaie::Ligne, ligne.CB_Numero, i});
    }
    return donnes;
}

int putLigne(ContexteEvaluation& contexte, const LigneDeFiche& lue, const LigneDeFiche& libelles,
             bool montants)
{
    const F_COTSAL& typed = lu<F_COTSAL>(lue);
    const F_RUB* rubrique = contexte.donnees->rubrique(typed.CB_Numero);
    if (!rubrique)
        return RubriqueInconnue;
    if (!rubrique->RU_activite)
        return RubriqueDesactivee;
    const auto operandes = operandesDe(typed);
    for (int i = 0; i < std::ssize(operandes); ++i) {
        if (const int refus =
                operandes[i] && isCalculated({operandes[i]}) ? refusElement(*rubrique, i) : 0)
            return refus;
    }
    const Byte& active = typed.CB_Rub_.Sal_Active;
    const bool stops =
        active == 0 && lue.donnes[&active - reinterpret_cast<const Byte*>(&typed)] != 0;
    if (!stops && !activateRubrique(*contexte.bulletin, *rubrique))
        return BulletinPlein;

    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    const DonneesDePaie::Modele* modele =
        contexte.donnees->modele(contexte.fiche->FP_Salaire_.BulletinModele);
    const auto& e = typed.CB_Rub_.Elements_;
    for (int i = 0; i < std::ssize(operandes); ++i) {
        const Element element = Element(i);
        const Operand* rate = element == Element::MontantSalarial   ? &e.TauxSalarial
                              : element == Element::MontantPatronal ? &e.TauxPat
                                                                    : nullptr;
        if (!operandes[i] || !operandes[i]->isEntered() || !ligne || !ligne.has(element) ||
            operandeDeRubrique(*rubrique, element).flags & IndicateurElement::Inutilise ||
            (rate && !montants && isCalculated({&e.Nombre, &e.BaseDeCalcul, rate})))
            continue;
        const Operand* ofModel =
            modele ? operandeDeModele(modele->lignes, *rubrique, element) : nullptr;
        const Operand& usual =
            ofModel && ofModel->isEntered() ? *ofModel : operandeDeRubrique(*rubrique, element);
        const bool same = usual.isCode() == operandes[i]->isCode() &&
                          (usual.isCode() ? usual.code() == operandes[i]->code()
                                          : usual.value() == operandes[i]->value());
        const VariableDuNombre source =
            variableDuNombre(*contexte.donnees, *contexte.bulletin,
                             contexte.fiche->FP_Salaire_.BulletinModele, *rubrique, element);
        if (source.fermee && !same)
            return NombreDeVariable;
        if (source.constante && !same) {
            if (!saisitNombre(*contexte.cumuls, *source.constante, *operandes[i]))
                return BulletinPlein;
            ligne.operande(element) = Operand();
            continue;
        }
        // What the item gives by itself is no entry: it would not follow the item any more.
        const DayNumber debut = contexte.fiche->FP_Salaire_.DebutPeriodePaie;
        ligne.operande(element) =
            same ? Operand() : saisiePour(*contexte.fiche, debut, *operandes[i]);
    }
    if (ligne && !ligne.store())
        return BulletinPlein;
    if (stops)
        desactiveRubrique(*contexte.bulletin, *rubrique);
    else
        proposeMaintienAvec(*contexte.donnees, *contexte.bulletin, *rubrique,
                            Element::MontantSalarial, e.MontantSal);
    setBackToCalculate(*contexte.fiche);

    if (std::ranges::count(libelles.donnes, Byte(1)) == 0)
        return 0;
    const auto saisis = libellesSaisis(contexte);
    const auto known = saisis.find(typed.CB_Numero);
    F_HCOM saisi = known != saisis.end() ? known->second : F_HCOM();
    libelles.putInto(octetsDe(saisi));
    return replaceLibelles(contexte.donnees->file<F_HCOM>(), *contexte.salarie, typed.CB_Numero,
                           saisi)
               ? 0
               : int(EcritureRefusee);
}

// --- The cumuls of the other files

template <DictionaryRecord R>
int putCumul(ContexteEvaluation& contexte, const LigneDeFiche& lue, int numero)
{
    R* cumul = CSAL_X_Free_Cum2_Sal<R>(*contexte.cumuls, numero);
    if (!cumul)
        return BulletinPlein;
    lue.putInto(octetsDe(*cumul));
    setBackToCalculate(*contexte.fiche);
    return CSAL_X_Ecr_Cum2_Sal(*contexte.cumuls, *cumul) ? 0 : int(BulletinPlein);
}

// A closing takes from it the days that were taken.
int putCompteur(ContexteEvaluation& contexte, const LigneDeFiche& lue)
{
    const int numero = lu<F_CUMCOMPTEURSAL>(lue).VL_Numero;
    if (numero == 0)
        return ReponseImpossible; // the line names no counter
    const auto* stocke = contexte.cumuls->LireLigne<F_CUMCOMPTEURSAL>(numero);
    const std::optional avant = stocke ? std::optional(*stocke) : std::nullopt;
    if (const int erreur = putCumul<F_CUMCOMPTEURSAL>(contexte, lue, numero))
        return erreur;
    const bool clos = contexte.fiche->FP_Salaire_.DateDeCloture != 0;
    return clos && avant && *avant != *contexte.cumuls->LireLigne<F_CUMCOMPTEURSAL>(numero)
               ? int(CompteurRemplace)
               : 0;
}

// Without its number it is the first: the next free one would pay it twice.
int numeroDAcompte(const LigneDeFiche& lue)
{
    return std::max<int>(lu<F_CUM2SAL>(lue).VC_Numero, NumeroCumul::PremierAcompte);
}

// Its state may say that it was paid, and its date when.
int putAcompte(ContexteEvaluation& contexte, const LigneDeFiche& lue, DitAvant& avant)
{
    TBaseF& set = contexte.fichiers.files();
    const int numero = numeroDAcompte(lue);
    F_CUM2SAL saisi{};
    saisi.VC_Cumul_ = acompteASaisir(set, numero);
    lue.putInto(octetsDe(saisi));
    const Acompte& acompte = saisi.VC_Cumul_;
    const Operand& aVerser = acompte.ElementAVerser;
    const bool verse = isOpened(lu<F_CUM2SAL>(lue).VC_Cumul_.EtatAcompte);
    const double montant =
        verse && aVerser.isCode()
            ? CALCCST_CalculConstanteParCode(contexte, nullptr, aVerser.code().text(), 0)
            : aVerser.value();
    if (verse && formatAmount(acompteVerse(set, numero).value_or(montant)) != formatAmount(montant))
        return AcompteVerse;
    const int issue = saisitAcompte(contexte, numero, acompte, avant);
    if (issue != 0 && issue != AcompteEnPlus)
        return issue;
    if (!verse) {
        const int refus = putCumul<F_CUM2SAL>(contexte, lue, numero);
        return refus != 0 ? refus : issue;
    }
    const DayNumber jour = acompte.DateDePaiement;
    return payAcompte(set, numero, montant, jour != 0 ? jour : DonneDateDuJour())
               ? issue
               : int(BulletinPlein);
}

// Who has none yet takes the usual bounds and key with what the line gives.
int putParticipation(ContexteEvaluation& contexte, const LigneDeFiche& lue)
{
    TBaseF& set = contexte.fichiers.files();
    if (!SAL_L_LitCumul271(set) && !SAL_L_EcritCumul271(set, SAL_L_ChargeDefautsCumul271()))
        return BulletinPlein;
    return putCumul<F_CUMPARTSAL>(contexte, lue, NumeroCumul::Participation);
}

// Each payslip takes back its own.
FaitDit acompteDit(const ContexteEvaluation& contexte, int numero, const Operand& aVerser)
{
    return {.genre = FaitDit::Valeur,
            .salarie = contexte.salarie->SA_No_Salarie,
            .quoi = QString("acompte %1").arg(numero),
            .dit = QString("%1 %2")
                       .arg(contexte.fiche->FP_Salaire_.CompteurCloture.get())
                       .arg(texteDe(aVerser))};
}

// One that was paid, or that a payslip takes back, changed by that alone.
bool estCorrige(ContexteEvaluation& contexte, int numero, const Operand& aVerser,
                const FaitDit& fait, const DitAvant& avant)
{
    TBaseF& set = contexte.fichiers.files();
    const QString etat = texteDe(acompteASaisir(set, numero).ElementAVerser);
    return etat != texteDe(aVerser) && avant.estCorrige(fait, etat) && !acompteVerse(set, numero) &&
           acompteIntegre(contexte.fichiers, contexte.salarie->SA_No_Salarie,
                          numero - NumeroCumul::PremierAcompte + 1) == 0;
}

} // namespace

int saisitAcompte(ContexteEvaluation& contexte, int numero, const Acompte& saisi, DitAvant& avant)
{
    TBaseF& set = contexte.fichiers.files();
    const Operand& aVerser = saisi.ElementAVerser;
    const FaitDit fait = acompteDit(contexte, numero, aVerser);
    if (estCorrige(contexte, numero, aVerser, fait, avant))
        return AcompteCorrige;
    const double montant = CALCCST_CalculUneConstante(contexte, aVerser);
    const IssueAcompte issue = donneAcompte(set, numero, saisi, montant);
    switch (issue) {
    case IssueAcompte::DejaVerse:
        return AcompteVerse;
    case IssueAcompte::DejaRetenu:
        return AcompteRetenu;
    case IssueAcompte::BulletinPlein:
        return BulletinPlein;
    default:
        break;
    }
    if (!avant.note(fait, texteDe(acompteASaisir(set, numero).ElementAVerser)))
        return EcritureRefusee;
    return issue == IssueAcompte::EnPlus ? int(AcompteEnPlus) : 0;
}

// Their numbers in the line start from 0 or 1.
void ImportFichesDePaie::declare()
{
    constexpr int acompte = 140;
    constexpr int compteur = 141;
    constexpr int participation = 142;
    checkChamp(acompte, [](const ChampLu& champ) {
        const long long numero = champ.valeur.integer() + NumeroCumul::PremierAcompte;
        return numero >= NumeroCumul::PremierAcompte && numero <= NumeroCumul::DernierAcompte
                   ? champ.valeur.setNumber(double(numero))
                   : refuseChamp(ReponseImpossible);
    });
    checkChamp(compteur, [this](const ChampLu& champ) { return compteurSuivant(champ); });
    checkChamp(participation, [](const ChampLu& champ) {
        return champ.valeur.setNumber(NumeroCumul::Participation);
    });
}

// One line may give several counters: each starts with its number.
bool ImportFichesDePaie::compteurSuivant(const ChampLu& champ)
{
    constexpr int dernier = 13;
    const long long rang = champ.valeur.integer();
    if (rang < 1 || rang > dernier)
        return refuseChamp(ReponseImpossible);
    LigneDeFiche& ligne = fiches_.ligneDe(F_CUMCOMPTEURSAL::table());
    if (compteur_ != 0) {
        champ.valeur.setNumber(compteur_);
        compteurs_.push_back(ligne);
        std::ranges::fill(ligne.octets, Byte(0));
        std::ranges::fill(ligne.donnes, Byte(0));
    }
    compteur_ = NumeroCumul::PremierCompteur - 1 + int(rang);
    return champ.valeur.setNumber(compteur_);
}

void ImportFichesDePaie::commence(int genre)
{
    genre_ = genre;
    compteur_ = 0;
    compteurs_.clear();
}

void ImportFichesDePaie::take(LignesDesSalaries& lignes)
{
    switch (genre_) {
    case FicheDePaie::Ligne:
        return lignes.takeTravail(
            [lue = fiches_.ligneDe(F_COTSAL::table()), libelles = fiches_.ligneDe(F_HCOM::table()),
             montants = montants_](ContexteEvaluation& contexte) {
                return putLigne(contexte, lue, libelles, montants);
            },
            true, elementsDonnes(lu<F_COTSAL>(fiches_.ligneDe(F_COTSAL::table()))));
    case FicheDePaie::Acompte:
        lignes.noteAcompte();
        return lignes.takeTravail(
            [lue = fiches_.ligneDe(F_CUM2SAL::table()), &lignes](ContexteEvaluation& c) {
                return putAcompte(c, lue, lignes.avant());
            },
            true, {{genre_, numeroDAcompte(fiches_.ligneDe(F_CUM2SAL::table())), 0}});
    case FicheDePaie::Participation:
        return lignes.takeTravail([lue = fiches_.ligneDe(F_CUMPARTSAL::table())](
                                      ContexteEvaluation& c) { return putParticipation(c, lue); },
                                  true);
    default:
        compteurs_.push_back(fiches_.ligneDe(F_CUMCOMPTEURSAL::table()));
        for (const LigneDeFiche& each : compteurs_)
            lignes.takeTravail([each](ContexteEvaluation& c) { return putCompteur(c, each); });
    }
}

} // namespace ravo
