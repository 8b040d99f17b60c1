#include "core/payroll/periods/pay_arrears.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/trial_calculation.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/calculation/typed_overtime.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/past_salary.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/entry/given_values.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/stored_weeks.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/periods/counted_hours.h"
#include "core/payroll/periods/dated_raise.h"
#include "core/payroll/periods/extra_hours_paid.h"
#include "core/payroll/periods/raised_pay.h"
#include "core/payroll/periods/reopened_leave.h"
#include "core/payroll/periods/told_in_time.h"
#include "core/payroll/periods/typed_elements.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <span>

namespace ravo {
namespace {

bool differ(double a, double b)
{
    constexpr double halfACent = 0.005;
    return std::abs(a - b) >= halfACent;
}

bool isNearly(double a, double b)
{
    constexpr double aRaise = 0.1;
    return std::abs(a - b) <= aRaise * std::abs(a);
}

// A closed payslip that is opened again in a trial, with those closed after it out of the way.
class BulletinRefait {
public:
    // `enPlus`: what the raise adds to the gross pay of those before, on which leave is paid.
    // `augmentee`: what they pay.
    BulletinRefait(const F_SAL& salarie, std::span<const F_HAFF> avant,
                   std::span<const F_HAFF> depuis, BrutsParJour& enPlus, PayeAugmentee& augmentee,
                   const std::vector<Periode>& refaits, DayNumber premierJour, bool aLHeure)
        : salarie_(salarie), avant_(avant), depuis_(depuis), enPlus_(enPlus), augmentee_(augmentee),
          refaits_(refaits), premierJour_(premierJour), aLHeure_(aLHeure)
    {
        HistoriqueDePaie paie;
        const F_HAFF& bulletin = depuis.front();
        paie.readEarlier(salarie, {bulletin.HA_Date, bulletin.HA_Date});
        for (const BulletinPaye& paye : paie.bulletins()) {
            if (paye.affectation.HA_TypeDuBulletin == bulletin.HA_TypeDuBulletin)
                paye_ = paye;
        }
    }

    // What it would have paid more with another salary from `premierJour` on, or with the contracts
    // that his histories have by now; nothing when what is known doesn't give what it paid.
    std::optional<double> ecart(const Augmente& augmente)
    {
        if (!retrouveLaPaie(!augmente))
            return std::nullopt;
        const double brutDesConges = cumul(Cumul::BrutConges);
        const PartsDuRappel retrouvees = partsDuBulletinOuvert(essai_);
        if (!(augmente ? calcule(Contrat::Augmente, augmente) : calculeConnu()) ||
            changeHorsDuBrut())
            return std::nullopt;
        enPlus_[depuis_.front().HA_Date] += cumul(Cumul::BrutConges) - brutDesConges;
        noteLesLignes();
        parts_ = partsDuBulletinOuvert(essai_).add(retrouvees, -1);
        if (rappelPaye() != 0)
            partsRappelees_ = partsDuBulletin(essai_, paye_).add(retrouvees, -1);
        return cumul(Cumul::Brut) - paye(Cumul::Brut);
    }

    // What was typed on it for his departure.
    double indemnites()
    {
        double total = 0;
        pourChaqueGain([&](const F_RUB& rubrique, const LigneBulletin&) {
            const PlaceDeValeur place{int(Element::MontantSalarial), rubrique.RU_Rubrique};
            if (const auto saisie = saisies_.find(place);
                saisie != saisies_.end() && indemniseUnDepart(rubrique))
                total += saisie->second;
        });
        return total;
    }

    // What the reliefs had to count more, and what it counted for the payslips before it.
    const PartsDuRappel& parts() const { return parts_; }
    const PartsDuRappel& partsRappelees() const { return partsRappelees_; }

    // It was open when another contract was told for days before it.
    void attendaitSonRappel() { attendait_ = true; }
    double rappelPaye() const { return payeSur(Rubrique::RappelDeSalaire); }
    bool aLeContratDe(const BulletinRefait& autre) const
    {
        const int salaire = aLHeure_ ? Cumul::SalaireHoraire : Cumul::SalaireMensuel;
        return !differ(paye(salaire), autre.paye(salaire)) &&
               !differ(paye(Cumul::HoraireContrat), autre.paye(Cumul::HoraireContrat));
    }

private:
    enum class Contrat { Paye, Augmente, Connu };
    // What it knew of the contracts of its days: those before `premierJour_`, both of them, but
    // with their change on `jourCru_`, or a mean.
    enum class Savait { Tout, LesPremiers, UnAutreJour, LaMoyenne };

    bool retrouveLaPaie(bool evenCorrected)
    {
        aPeuPres_ = false;
        if (retrouveLaPaieExacte(evenCorrected))
            return true;
        aPeuPres_ = evenCorrected;
        return aPeuPres_ && retrouveLaPaieExacte(evenCorrected);
    }

    // What was agreed for its days may have been corrected since.
    bool retrouveLaPaieExacte(bool evenCorrected)
    {
        // Other hours at the same price would pass for hours that were typed.
        const auto isKnown = [&] { return !evenCorrected || aSonContrat(); };
        return (retrouveSelon(Savait::Tout) && isKnown() && estRetrouvee()) ||
               (evenCorrected &&
                ((retrouveSelon(Savait::LesPremiers) && isKnown() && estRetrouvee()) ||
                 retrouveLeJour() || (retrouveSelon(Savait::LaMoyenne) && estRetrouvee())));
    }

    // The mean that it paid tells about when.
    bool retrouveLeJour()
    {
        constexpr int nearly = 4;
        const Periode jours = joursPayes();
        jourCru_ = jours.fin;
        if (!retrouveSelon(Savait::UnAutreJour))
            return false;
        const Periode autour{std::max(addDays(jours.debut, 1), addDays(jourEstime_, -nearly)),
                             std::min(jours.fin, addDays(jourEstime_, nearly))};
        return std::ranges::any_of(joursDe(autour), [this](DayNumber jour) {
            jourCru_ = jour;
            return retrouveSelon(Savait::UnAutreJour) && aSonContrat() && estRetrouvee();
        });
    }

    bool retrouveSelon(Savait savait)
    {
        savait_ = savait;
        saisies_.clear();
        calculees_.clear();
        if (!calcule(Contrat::Paye))
            return false;
        retrouveLesSaisies();
        return calcule(Contrat::Paye);
    }
    bool estRetrouvee() { return estCommePaye() || retrouveLeDixieme(); }

    bool aSonContrat()
    {
        return std::ranges::none_of(
            std::array{int(Cumul::HoraireContrat),
                       aLHeure_ ? int(Cumul::SalaireHoraire) : int(Cumul::SalaireMensuel)},
            [this](int numero) { return differ(paye(numero), cumul(numero)); });
    }

    double paye(int cumul) const
    {
        const auto known = paye_.cumuls.find(cumul);
        return known == paye_.cumuls.end() ? 0 : known->second;
    }
    double cumul(int numero)
    {
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(essai_), numero);
        return cumul ? cumul->VB_.ValeurCum_.Intermediaire.get() : 0;
    }

    bool calcule(Contrat selon, const Augmente& augmente = {})
    {
        const SansRappel asked;
        TBaseF& set = essai_.files();
        *set.add<F_SAL>() = salarie_;
        return LIRE_SAL(set, salarie_.SA_No_Salarie, LireSal::Tout) && computeEssai(essai_, [&] {
                   const bool paye = selon == Contrat::Paye;
                   return saitSesJours(selon) && rouvre(selon, paye ? BrutsParJour() : enPlus_) &&
                          (paye || augmentee_.ecrit(essai_)) &&
                          (selon == Contrat::Connu ? saisitLeContratConnu() : saisit(augmente));
               });
    }

    // Social security has worked out the allowances of his stoppages by what he was paid before
    // them: a raise that was learnt since leaves them as they were.
    bool calculeConnu()
    {
        if (!calcule(Contrat::Connu))
            return false;
        if (!apprisTard_.arrets || augmentee_.cumuls.empty())
            return true;
        const PayeAugmentee augmentee = std::exchange(augmentee_, {});
        const bool done = calcule(Contrat::Connu);
        augmentee_ = augmentee;
        pourChaqueGain([this](const F_RUB& rubrique, const LigneBulletin& ligne) {
            if (ligne && vientDeLaCaisse(rubrique.RU_Rubrique))
                indemnites_[{int(Element::MontantSalarial), rubrique.RU_Rubrique}] =
                    ligne.valeur(Element::MontantSalarial);
        });
        return done && calcule(Contrat::Connu);
    }

    // Later payslips pay what was learnt after it. But had his contract been known, so had all that
    // happened since it was agreed.
    bool saitSesJours(Contrat selon)
    {
        ContexteEvaluation contexte(essai_);
        const DayNumber fin = joursPayes().fin;
        if (selon != Contrat::Connu)
            return rendLesArretsDAlors(contexte, fin) && oublieLaSuite(contexte, fin) &&
                   oublieLePlanningConvenu(contexte, fin);
        std::vector<Periode> payes = refaits_;
        payes.push_back(joursPayes());
        const std::optional<ApprisTard> tardifs = ditToutATemps(contexte, payes);
        apprisTard_ = tardifs.value_or(ApprisTard());
        return tardifs &&
               (apprisTard_.evenements == 0 || oublieLesReglements(contexte, refaits_)) &&
               oublieLaSuite(contexte, fin) && replanifieDepuis(contexte, premierJour_);
    }

    void noteLesLignes()
    {
        const F_HAFF& bulletin = depuis_.front();
        const auto notes = [&](int numero) {
            F_HCUM& augmente = augmentee_.cumuls.emplace_back();
            PrepareCleHistoConstante(augmente, salarie_.SA_No_Salarie, numero, bulletin.HA_Date,
                                     bulletin.HA_TypeDuBulletin);
            augmente.HU_ValeurCumul = cumul(numero);
        };
        pourChaqueGain([&](const F_RUB& rubrique, const LigneBulletin& ligne) {
            if (!ligne ||
                !differ(payeSur(rubrique.RU_Rubrique), ligne.valeur(Element::MontantSalarial)))
                return;
            F_HBNS& augmentee = augmentee_.lignes.emplace_back();
            PrepareCleHistoRubrique(augmentee, salarie_.SA_No_Salarie, rubrique.RU_Rubrique,
                                    bulletin.HA_Date, bulletin.HA_TypeDuBulletin);
            augmentee.HB_Montant = ligne.valeur(Element::MontantSalarial);
        });
        notes(Cumul::Brut); // the end of a contract has a tenth of it
        // Other hours than it was paid for have their prices by its own contract.
        if (differ(cumul(Cumul::HoraireContrat), paye(Cumul::HoraireContrat)))
            return;
        notes(Cumul::SalaireMensuel);
        notes(Cumul::SalaireHoraire);
    }

    // As he was before its closing.
    bool rouvre(Contrat selon, const BrutsParJour& enPlus)
    {
        const auto donnees = donneesDePaie(essai_);
        SalarieEnPaie salarie(essai_, *donnees);
        salarie.fiche.FP_SalaireRevuDepuis = attendait_ ? premierJour_ : DayNumber(0);
        salarie.fiche.FP_SituationRevueDepuis = 0;
        if (selon != Contrat::Connu && !retrouveLeContrat())
            return false;
        CongesRouverts conges(salarie);
        for (const F_HAFF& bulletin : depuis_ | std::views::reverse) {
            conges.rouvre(bulletin);
            if (!retireBulletin(salarie, bulletin))
                return false;
        }
        const F_HAFF& bulletin = depuis_.front();
        oublieSonDepart(salarie.fiche, bulletin);
        oublieSonEmbauche(salarie.fiche, bulletin);
        conges.partageLesAnnees(bulletin);
        chercheLeDixieme_ = conges.sansAnneeDAvant();
        if (dixieme_)
            conges.donneLeDixieme(*dixieme_);
        conges.augmenteLesBruts(enPlus);
        auto& paie = salarie.fiche.FP_Salaire_;
        paie.DebutPeriodePaie = bulletin.HA_DebutPaiement;
        paie.FinPeriodePaie = bulletin.HA_FinPaiement;
        paie.DateDePaie = bulletin.HA_DatePaiement;
        paie.DateDeCloture = avant_.empty() ? Day() : avant_.back().HA_Date;
        paie.EtaPaie = salarie.salarie->SA_Etat_Paie = EtatPaie::ACalculer;
        salarie.fiche.FP_GHR_DateDerEnreg =
            avant_.empty() ? Day() : avant_.back().HA_DateEnregistrementHeures;
        return salarie.emptyPeriode(true) && salarie.BCLO_G_InitialiseCumuls();
    }

    // The last one that it had. A change within its days that it didn't know never was.
    bool retrouveLeContrat()
    {
        ContexteEvaluation contexte(essai_);
        paieALHeure(*contexte.fiche, aLHeure_);
        const Periode jours = joursPayes();
        const ContratDuJour moyen{jours, paye(Cumul::HoraireContrat), paye(Cumul::SalaireMensuel),
                                  paye(Cumul::SalaireHoraire)};
        if (savait_ == Savait::UnAutreJour) {
            const auto deplace = deplaceLeSalaire(contexte, jourCru_, moyen);
            contrat_ = deplace.value_or(ChangementDeplace()).apres;
            jourEstime_ = deplace.value_or(ChangementDeplace()).estime;
            return deplace.has_value();
        }
        const std::optional<ContratDuJour> dernier =
            savait_ == Savait::LesPremiers ? oublieLesSalairesDepuis(contexte, premierJour_, jours)
            : savait_ == Savait::LaMoyenne ? moyen
                                           : contratPaye(contexte, jours.fin);
        if (!dernier)
            return false;
        contrat_ = *dernier;
        const auto salaire = aLHeure_ ? &ContratDuJour::tauxHoraire : &ContratDuJour::salaire;
        const bool isMean =
            differ(contrat_.heures, moyen.heures) || differ(contrat_.*salaire, moyen.*salaire);
        // A later change may have kept one that this payslip didn't know.
        return (isMean || oublieLesSalaires(contexte, jours)) &&
               corrigeSalaireAu(contexte, jours.fin, contrat_.*salaire, contrat_.heures);
    }

    bool saisit(const Augmente& augmente)
    {
        ContexteEvaluation contexte(essai_);
        const PaieConvenue payee{aLHeure_ ? contrat_.tauxHoraire : contrat_.salaire,
                                 contrat_.heures, aLHeure_};
        if (!convient(contexte, payee))
            return false;
        double enPlus = 0;
        if (augmente) {
            const PaieConvenue convenue = augmente(payee);
            enPlus = convenue.heures - payee.heures;
            if (!dateLAugmentation(contexte, premierJour_, augmente) ||
                !convient(contexte, convenue) ||
                (differ(enPlus, 0) && !recompteLesHeuresSup(essai_, joursPayes())))
                return false;
        }
        const Periode jours = joursPayes();
        return remetLesSaisies(
            contexte, enPlus * (daysBetween(std::max(jours.debut, premierJour_), jours.fin) + 1) /
                          (daysBetween(jours.debut, jours.fin) + 1.0));
    }

    // As the open payslip would have had it, had all been known by then.
    bool saisitLeContratConnu()
    {
        ContexteEvaluation contexte(essai_);
        F_RENSSAL& fiche = *contexte.fiche;
        const Periode jours = joursPayes();
        double heures = 0;
        for (const DayNumber jour : joursDe(jours))
            heures += CALCCST_CalculUneConstante(
                contexte, contratConnuLe(contexte, jour).valeurs.HoraireBase);
        const double enPlus =
            heures / (daysBetween(jours.debut, jours.fin) + 1) - paye(Cumul::HoraireContrat);
        const auto [salaire, type] = contratConnuLe(contexte, jours.fin);
        fiche.FP_Salaire_.Type = type;
        for (const int numero :
             {int(Cumul::SalaireMensuel), int(Cumul::SalaireHoraire), int(Cumul::HoraireContrat)}) {
            F_CUMSAL* cumul = cumulAModifier(contexte, numero);
            if (!cumul)
                return false;
            ValeursDuContrat valeurs{.salaire = salaire};
            cumul->VB_.ElementCum = *valeurs.operande(numero);
        }
        const bool isSame = !differ(enPlus, 0) && !apprisTard_.changeLesHeures();
        // Without a planning his days follow the contract.
        if (differ(enPlus, 0) && fiche.FP_GHR_CodePAM.isBlank() && !regenere(contexte, jours))
            return false;
        return (isSame || recompteLesHeuresSup(essai_, jours)) && remetLesSaisies(contexte, enPlus);
    }

    Periode joursPayes() const
    {
        const F_HAFF& bulletin = depuis_.front();
        return {bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement};
    }

    bool remetLesSaisies(ContexteEvaluation& contexte, double enPlus) const
    {
        auto saisies = differ(enPlus, 0)
                           ? sansLesHeuresDuContrat(contexte, saisies_, calculees_, enPlus)
                           : saisies_;
        const auto total = saisies.find({PlaceDeValeur::Cumul, Cumul::HeuresPeriode});
        if (aLHeure_ && total != saisies.end())
            total->second += apprisTard_.heures;
        std::erase_if(saisies, [&](const auto& saisie) {
            const bool isNumber = saisie.first.element == int(Element::Nombre);
            return calculees_.contains(saisie.first) &&
                   (isNumber ? apprisTard_.evenements != 0 : apprisTard_.arrets);
        });
        // Typed for one stoppage, they don't tell those of another.
        if (apprisTard_.arrets && std::ranges::any_of(saisies, [](const auto& saisie) {
                return vientDeLaCaisse(saisie.first.numero) && !saisie.first.isCumul();
            }))
            return false;
        saisies.insert(indemnites_.begin(), indemnites_.end());
        return std::ranges::all_of(saisies, [&](const auto& saisie) {
            const auto& [place, valeur] = saisie;
            return saisitValeur(contexte, place, Operand::ofValue(valeur, Operand::Entered),
                                true) == IssueDeValeur::Enregistree;
        });
    }

    // The history doesn't say what was typed: it is what the rules don't give. Some amounts that
    // the open payslip has are typed for each month from then on.
    void retrouveLesSaisies()
    {
        ContexteEvaluation contexte(essai_);
        for (const auto& [numero, constante] : contexte.donnees->constantesDesCumuls()) {
            if (isVariableDuMois(constante) && differ(paye(numero), cumul(numero)))
                saisies_[{PlaceDeValeur::Cumul, numero}] =
                    paye(numero) -
                    CALCCST_LitValeurCumul(contexte, numero, ValeurCumul::Evenements);
        }
        pourChaqueGain([&](const F_RUB& rubrique, const LigneBulletin& ligne) {
            for (const Element element : {Element::Nombre, Element::Base, Element::TauxSalarial,
                                          Element::MontantSalarial}) {
                const PlaceDeValeur place{int(element), rubrique.RU_Rubrique};
                const double valeur = payeSur(rubrique.RU_Rubrique, element);
                const double sienne = ligne ? ligne.valeur(element).get() : 0;
                const bool isTyped = ligne && element == Element::MontantSalarial &&
                                     ligne.operande(element).isTyped();
                if ((isTyped || estUneSaisie(rubrique, element)) &&
                    (differ(valeur, sienne) || vientDeLaCaisse(rubrique.RU_Rubrique)) &&
                    !placeCommune(contexte, place).isCumul()) {
                    saisies_[place] = valeur;
                    if (element == Element::Nombre
                            ? sienne != 0 && operandeDeRubrique(rubrique, element).isCode()
                            : !isTyped && !differ(valeur, sienne))
                        calculees_.insert(place);
                }
            }
        });
    }

    double payeSur(int rubrique, Element element = Element::MontantSalarial) const
    {
        const LignePayee* ligne = paye_.ligne(rubrique);
        return ligne ? ligne->valeurs[std::size_t(element)] : 0;
    }

    // A mean loses the cents of what each contract had.
    bool estCommePaye()
    {
        constexpr double cents = 0.05;
        const auto differ = [this](double a, double b) {
            return savait_ == Savait::LaMoyenne ? std::abs(a - b) > cents : ravo::differ(a, b);
        };
        bool same = aPeuPres_ || !differ(paye(Cumul::Brut), cumul(Cumul::Brut));
        pourChaqueGain([&](const F_RUB& rubrique, const LigneBulletin& ligne) {
            const double siens = payeSur(rubrique.RU_Rubrique);
            const double montant = ligne ? ligne.valeur(Element::MontantSalarial).get() : 0;
            same &= !differ(siens, montant) ||
                    (aPeuPres_ && aLePrixDUnJour(rubrique) && isNearly(siens, montant));
        });
        return same;
    }

    // Days of leave may have had the price of a year that nothing keeps. Their amounts were
    // rounded, and tell it more and more closely.
    bool retrouveLeDixieme()
    {
        constexpr int attempts = 3;
        for (int attempt = 0; attempt < attempts && chercheLeDixieme_; ++attempt) {
            ContexteEvaluation contexte(essai_);
            dixieme_ =
                dixiemeRetrouve(contexte, dixieme_,
                                {payeSur(Rubrique::CongesPris), payeSur(Rubrique::CongesAuDepart)});
            if (!dixieme_ || !calcule(Contrat::Paye))
                return false;
            if (estCommePaye())
                return true;
        }
        return false;
    }

    // Short-time work is paid, but no gross pay.
    bool changeHorsDuBrut()
    {
        bool changed = false;
        pourChaqueGain([&](const F_RUB& rubrique, const LigneBulletin& ligne) {
            changed |=
                sensDuCumul(rubrique, Cumul::Brut) == 0 &&
                sensDuCumul(rubrique, Cumul::NetAPayer) != 0 && ligne &&
                differ(payeSur(rubrique.RU_Rubrique), ligne.valeur(Element::MontantSalarial));
        });
        return changed;
    }

    void pourChaqueGain(const std::function<void(const F_RUB&, const LigneBulletin&)>& visit)
    {
        const auto donnees = donneesDePaie(essai_);
        std::set<int> codes;
        for (const LignePayee& ligne : paye_.lignes)
            codes.insert(ligne.rubrique);
        for (const F_BNSSAL* ligne : Get_PBulletinSalarie(essai_).lignes<F_BNSSAL>())
            codes.insert(ligne->RB_Numero);
        for (const int code : codes) {
            const F_RUB* rubrique = donnees->rubrique(code);
            if (rubrique && rubrique->RU_type == RubriqueBrut &&
                code != Rubrique::HeuresSupDuRappel) // which no payslip works out for itself
                visit(*rubrique, LigneBulletin(Get_PBulletinSalarie(essai_), *rubrique));
        }
    }

    const F_SAL salarie_;
    const std::span<const F_HAFF> avant_;
    const std::span<const F_HAFF> depuis_;
    BrutsParJour& enPlus_;
    PayeAugmentee& augmentee_;
    const std::vector<Periode>& refaits_; // those before it
    const DayNumber premierJour_;
    const bool aLHeure_; // as it was paid
    BulletinPaye paye_;
    ContratDuJour contrat_;
    std::map<PlaceDeValeur, double> saisies_;
    // Of these, numbers that his hours give too, which may have been replaced since, and estimated
    // allowances: a raise leaves them as they were paid, but another stoppage has its own.
    std::set<PlaceDeValeur> calculees_;
    std::map<PlaceDeValeur, double> indemnites_; // of stoppages that it didn't know
    PartsDuRappel parts_, partsRappelees_;
    bool attendait_ = false;
    Savait savait_ = Savait::Tout;
    DayNumber jourCru_ = 0, jourEstime_ = 0;
    bool aPeuPres_ = false; // nothing keeps the price that its absences had
    ApprisTard apprisTard_;
    bool chercheLeDixieme_ = false;
    std::optional<double> dixieme_; // of a day of leave of the year before
    FileOwner essai_;
};

} // namespace

RappelDeSalaire rappelDeSalaire(const F_SAL& salarie, DayNumber depuis, bool aLHeure,
                                const Augmente& augmente)
{
    RappelDeSalaire rappel;
    DonneesDePaie donnees;
    const std::vector<F_HAFF> bulletins = bulletinsClotures(donnees, salarie.SA_No_Salarie);
    BrutsParJour enPlus;
    PayeAugmentee augmentee;
    std::vector<Periode> refaits;
    std::unique_ptr<BulletinRefait> precedent;
    bool attend = false;
    const DayNumber premier = augmente ? depuis : debutDesArretsCorriges(donnees, salarie, depuis);
    for (std::size_t rang = 0; rang < bulletins.size(); ++rang) {
        const F_HAFF& bulletin = bulletins[rang];
        if (bulletin.HA_FinPaiement < premier)
            continue;
        const std::span<const F_HAFF> tous(bulletins);
        auto refait =
            std::make_unique<BulletinRefait>(salarie, tous.first(rang), tous.subspan(rang), enPlus,
                                             augmentee, refaits, depuis, aLHeure);
        const bool isOther = precedent && !refait->aLeContratDe(*precedent);
        attend = isOther || (attend && precedent->rappelPaye() == 0);
        if (attend)
            refait->attendaitSonRappel();
        if (const auto ecart = refait->ecart(augmente)) {
            rappel.brut += *ecart;
            rappel.indemnites += refait->indemnites();
            rappel.parts.add(refait->parts());
            refaits.push_back({bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement});
        } else
            rappel.inconnus.push_back({bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement});
        // The first one with another contract has paid what those before it lacked of that.
        if (!augmente && isOther) {
            rappel.brut -= refait->rappelPaye();
            rappel.parts.add(refait->partsRappelees(), -1);
        }
        if (bulletin.HA_FinPaiement >= depuis) // those before it had another contract in time
            precedent = std::move(refait);
    }
    if (!augmente) {
        if (const auto regle = regleParLeBulletinOuvert(salarie, refaits, depuis)) {
            rappel.brut -= regle->brut;
            rappel.parts.add(regle->parts, -1);
        } else
            rappel.inconnus.insert(rappel.inconnus.end(), refaits.begin(), refaits.end());
    }
    rappel.brut = ArrondiDecimales(2, rappel.brut);
    return rappel;
}

} // namespace ravo
