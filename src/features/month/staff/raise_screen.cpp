// The raise of the salaries of a selection.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "features/month/registration.h"

#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/periods/salary_raise.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "features/month/staff/staff_change_screen.h"
#include "toolkit/common/code_fields.h"

namespace ravo {

namespace {

constexpr int ecranAugmentation = 333;
constexpr int droitAugmentation = 17000;

constexpr int libelleConstante = 550;
constexpr int libelleTropGrand = 551;
constexpr int libelleHorsBornes = 552;
constexpr int libelleNegatif = 568;

// An hourly rate is printed with more decimals. The block of the totals is the next one.
int blocDesSalaries(GenreSalaire genre)
{
    return genre == GenreSalaire::Mensuel ? 1 : 3;
}

enum class Portee : Byte { Tous = 0, Mensuels = 1, Horaires = 2 };

bool isGiven(const Operand& operand)
{
    return operand.isCode() || operand.value() != 0;
}

class EcranAugmentation : public EcranDeChangement {
public:
    EcranAugmentation() : EcranDeChangement(1)
    {
        choixVide = true;
        bind(groupeChangement, 2, portee_);
        bind(groupeChangement, 3, regle_.taux);
        bind(groupeChangement, 4, regle_.arrondi);
        bind(groupeChangement, 50, ancien_);
        bind(groupeChangement, 51, nouveau_);
        bind(groupeChangement, 52, totalAncien_);
        bind(groupeChangement, 53, totalNouveau_);
        bind(groupeChangement, 54, ecart_);
        declareTranche(GenreSalaire::Mensuel, 5);
        declareTranche(GenreSalaire::Horaire, 8);

        FIN_STD_DeclareTestCommande(Commande::Lancer, [this](CommandCall& call) {
            regle_.avecRappel = false;
            return acceptDate(true) ? Check::GoOn : call.stay();
        });
        onValidate(portee_, [](FieldCall&) { return Answer::YesRedisplay; });
        onValidate(regle_.taux, [this](FieldCall& call) { return changeRate(call); });
        enabledIf(regle_.arrondi, [this] { return isGiven(regle_.taux); });
    }

private:
    bool previentDesMoisClos() override
    {
        const auto accepts = [](QStringView question) {
            return MAIN_AfficheBoite(Boite::Question, programText(question)) == Reponse::Oui;
        };
        // What is typed for a payslip before its month opens is lost.
        if (!parametresPaie().PP_Mois_Ouvert)
            return accepts(u"AUGRAO");
        regle_.avecRappel = accepts(u"AUGRAP");
        return true;
    }

    bool concerns(GenreSalaire genre) const
    {
        return portee_ != (genre == GenreSalaire::Mensuel ? Portee::Horaires : Portee::Mensuels);
    }

    void declareTranche(GenreSalaire genre, int firstField)
    {
        RegleAugmentation::Tranche& tranche = regle_.tranches[int(genre)];
        bind(groupeChangement, firstField, tranche.montant);
        bind(groupeChangement, firstField + 1, tranche.minimum);
        bind(groupeChangement, firstField + 2, tranche.maximum);

        const auto enabled = [=, this](FieldCall&) {
            return concerns(genre) ? Answer::Yes : Answer::Disabled;
        };
        onField(
            tranche.montant,
            {.display =
                 [=, this](FieldCall& call) {
                     return isGiven(regle_.taux) ? Answer::Disabled : enabled(call);
                 },
             .validate = [](FieldCall& call) { return controlCode(call, NatureCode::Constante); }});
        onField(tranche.minimum, {.display = enabled, .validate = [&tranche](FieldCall& call) {
                                      if (tranche.maximum != 0)
                                          tranche.maximum =
                                              std::max(tranche.maximum, call.value.number());
                                      return Answer::YesRedisplay;
                                  }});
        onField(tranche.maximum, {.display = enabled, .validate = [&tranche](FieldCall& call) {
                                      const double typed = call.value.number();
                                      return yesIf(typed == 0 || typed >= tranche.minimum);
                                  }});
    }

    Answer changeRate(FieldCall& call)
    {
        if (!accepts(controlCode(call, NatureCode::Constante)))
            return Answer::No;
        if (isGiven(*call.value.operand())) {
            for (RegleAugmentation::Tranche& tranche : regle_.tranches)
                tranche.montant = {};
        }
        return Answer::YesRedisplay;
    }

    void report(const Augmentation& result, GenreSalaire genre)
    {
        static const std::map<int, int> remarks = {{Augmentation::Verrouille, libelleTenuAilleurs},
                                                   {Augmentation::Constante, libelleConstante},
                                                   {Augmentation::TropGrand, libelleTropGrand},
                                                   {Augmentation::Negatif, libelleNegatif},
                                                   {Augmentation::HorsBornes, libelleHorsBornes}};
        totalAncien_ += ancien_ = result.ancien;
        totalNouveau_ += nouveau_ = result.nouveau;
        ecart_ = nouveau_ - ancien_;
        const QString rappel = formatAmount(result.rappel.brut);
        rappels_ += result.rappelSaisi ? result.rappel.brut : 0;
        const QString remark = remarks.contains(result.issue)
                                   ? LibelleCodeC(remarks.at(result.issue))
                               : result.rappelSaisi ? programText(u"AUGRAL").arg(rappel)
                                                    : QString();
        const bool printed = compteRendu.ligne({blocDesSalaries(genre)}, remark);
        // He is to be raised later, and alone: the end says it too, after a long report.
        if (result.issue == Augmentation::Verrouille || (!printed && !remark.isEmpty()))
            retiens(remark);
        retiensLeRappel(result);
        for (const auto& [intitule, montant, part] : result.primes) {
            const double suivie = ArrondiDecimales(2, result.nouveau * part / 100);
            retiens(programText(u"AUGPRI").arg(intitule, formatAmount(montant),
                                               QString::number(part), formatAmount(suivie)));
        }
    }

    void retiensLeRappel(const Augmentation& result)
    {
        if (result.rappel.brut != 0 && !result.rappelSaisi)
            retiens(programText(result.issue == Augmentation::Parti ? u"AUGPAR" : u"AUGRAS")
                        .arg(formatAmount(result.rappel.brut)));
        if (result.rappel.indemnites != 0)
            retiens(programText(u"AUGIND").arg(formatAmount(result.rappel.indemnites)));
        for (const Periode& jours : result.rappel.inconnus)
            retiens(programText(u"AUGRAI").arg(FormateDate(jours.debut), FormateDate(jours.fin)));
    }

    bool runPass(AugmentationDesSalaires& lot, GenreSalaire genre, int& raised)
    {
        totalAncien_ = totalNouveau_ = 0;
        bool anybody = false;
        const bool completed = walkUnasked([&] {
            if (laisses_.contains(salarie->SA_No_Salarie))
                return true;
            const Augmentation result = lot.augmente(genre);
            if (result.issue == Augmentation::NonConcerne || result.issue == Augmentation::Echec)
                return result.issue != Augmentation::Echec;
            if (result.issue == Augmentation::Parti) {
                retiensLeRappel(result);
                return true;
            }
            report(result, genre);
            anybody = true;
            if (result.nouveau == result.ancien)
                return true;
            ++raised;
            alreadyCalculated_ += isCalculated(*salarie);
            return true;
        });
        ecart_ = totalNouveau_ - totalAncien_;
        if (completed && anybody)
            compteRendu.ligne({blocDesSalaries(genre) + 1},
                              programText(genre == GenreSalaire::Mensuel ? u"AUGMEN" : u"AUGHOR"));
        return completed;
    }

    // Run again, it raises again what it has raised. Where nobody is asked, the others are raised.
    bool acceptSecondRaise()
    {
        QStringList again;
        bool completed = false;
        laisses_.clear();
        sousProgression([&] {
            AugmentationDesSalaires essai(*this, regle_, {.dateEffet = options().dateEffet});
            completed = walkUnasked([&] {
                for (const GenreSalaire genre : {GenreSalaire::Mensuel, GenreSalaire::Horaire}) {
                    const Augmentation result =
                        concerns(genre) ? essai.augmente(genre) : Augmentation();
                    if (!result.avantLaPremiere)
                        continue;
                    if (EstModeTraitementLot())
                        laisses_.insert(salarie->SA_No_Salarie);
                    again << programText(u"CSTANC").arg(identiteSalarie(*salarie),
                                                        formatAmount(result.ancien),
                                                        formatAmount(*result.avantLaPremiere));
                }
                return true;
            });
        });
        if (completed && !laisses_.empty()) {
            MAIN_AfficheBoite(Boite::Information, programText(u"AUGLAI"), listeAbregee(again));
            return true;
        }
        return completed &&
               (again.isEmpty() ||
                MAIN_AfficheBoite(Boite::Question, programText(u"AUGDEJ"), listeAbregee(again),
                                  programText(u"AUGENC")) == Reponse::Oui);
    }

    void execute(CommandCall& call) override
    {
        if (!simulation_ && !acceptSecondRaise()) {
            call.result = ScreenAnswer::Redisplay;
            return;
        }
        bool done = false;
        int raised = 0;
        alreadyCalculated_ = 0;
        rappels_ = 0;
        sousProgression([&] {
            AugmentationDesSalaires lot(*this, regle_, options());
            const auto pass = [&](GenreSalaire genre) {
                return !concerns(genre) || runPass(lot, genre, raised);
            };
            done = pass(GenreSalaire::Mensuel) && pass(GenreSalaire::Horaire) && lot.commit();
        });
        // The raise may be for the next month: their payslips are left as they are.
        QStringList remark;
        if (alreadyCalculated_ > 0)
            remark << programText(u"AUGCAL").arg(alreadyCalculated_);
        if (rappels_ != 0)
            remark << programText(u"AUGRAT").arg(formatAmount(rappels_));
        conclutChangement(call, done, raised, remark);
    }

    // Whole euros, which make 14 of an hour at 13 raised by 2 %, are for whoever asks for them.
    RegleAugmentation regle_{.arrondi = ArrondiAugmentation::Aucun};
    Portee portee_ = Portee::Tous;
    double ancien_ = 0;
    double nouveau_ = 0;
    double ecart_ = 0;
    double totalAncien_ = 0;
    double totalNouveau_ = 0;
    int alreadyCalculated_ = 0;
    std::set<int> laisses_; // who has had a raise of his own
    double rappels_ = 0;
};

} // namespace

void BAUG_G_LanceAugmentation()
{
    LanceEcranEdition<EcranAugmentation>(ecranAugmentation, droitAugmentation);
}

} // namespace ravo
