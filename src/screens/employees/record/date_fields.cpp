// The dates of the employee record: their order, and what follows from each.
#include "payroll/employees/pay_state.h"
#include "runtime/dates.h"
#include "runtime/interaction.h"
#include "screens/common/field_rules.h"
#include "screens/employees/record/employee_record.h"
#include "screens/employees/record/field_numbers.h"

namespace ravo {
namespace {

constexpr int messageVerifierDates = 144;
constexpr int messageRecalculerAnciennete = 911;

struct RegleDate {
    const Day* apres = nullptr;     // it cannot precede this one
    bool suit = false;              // nor be entered without it
    const Day* avant = nullptr;     // it cannot follow this one
    std::vector<Day*> emporte = {}; // these are cleared with it
    std::function<void(DayNumber)> change = {};
    std::function<bool()> condition = {};
};

Answer applyRule(FieldCall& call, const RegleDate& regle, bool frozen)
{
    if (!call.validating()) {
        const bool open = !frozen && !(regle.suit && *regle.apres == 0) &&
                          (!regle.condition || regle.condition());
        return open ? Answer::Yes : Answer::Disabled;
    }
    const DayNumber date = typedDate(call);
    if (!call.changed())
        return Answer::Yes;
    if (!dateInOrder(date, regle.apres ? regle.apres->get() : 0,
                     regle.avant ? regle.avant->get() : 0))
        return Answer::No;
    for (Day* suivante : regle.emporte) {
        if (date == 0)
            *suivante = 0;
    }
    if (regle.change)
        regle.change(date);
    return Answer::YesRedisplay;
}

// While a complementary payslip is due, his dates are those that it will be calculated on.
FieldHandler dateHandler(const F_RENSSAL& lue, RegleDate regle)
{
    return [&lue, regle = std::move(regle)](FieldCall& call) {
        return applyRule(call, regle, lue.FP_EtatPaieComplementaire != 0);
    };
}

// An end, which needs its start.
RegleDate finDe(const Day& debut, std::vector<Day*> emporte = {})
{
    return {.apres = &debut, .suit = true, .emporte = std::move(emporte)};
}

} // namespace

TPeriodeArret& arretDuChamp(F_RENSSAL& fiche, const DescripteurChamp& champ)
{
    constexpr int premierChamp = 20;
    constexpr int champsParArret = 3;
    return fiche.FP_Arret.at((champ.CodeChamp - premierChamp) / champsParArret);
}

bool serviceNationalEffectue(const F_RENSSAL& fiche)
{
    return fiche.FP_Armee_.Situation == 0 && fiche.FP_Identite_.Civilite == 0;
}

void FicheSalarie::proposeAnciennete(Real4& mois, DayNumber date)
{
    if (creating() ||
        MAIN_AfficheMessage(Boite::Question, messageRecalculerAnciennete) == Reponse::Oui)
        mois = float(ancienneteEnMois(date));
}

Answer FicheSalarie::saisitEmbauche(FieldCall& call)
{
    if (!call.changed())
        return Answer::Yes;
    F_RENSSAL& p = personnel_;
    const DayNumber date = typedDate(call);
    p.FP_InfosBTP_.DateEmbauche = p.FP_Etab_.DateDEntree = date;
    p.FP_Societe_.DateDepart = 0;
    p.FP_Societe_.MotifDepart.clear();
    if (!creating()) {
        MAIN_AfficheMessage(Boite::Information, messageVerifierDates);
        return Answer::YesRedisplay;
    }

    if (p.FP_Societe_.DateDEmbauche == 0) {
        const ShortString<10>& duModele = lue_.FP_Etab_.TypeDEntree;
        p.FP_Etab_.TypeDEntree = duModele.isBlank() ? entreeParEmbauche : duModele.text();
    }
    poseDatesDEmbauche(p, date);
    return Answer::YesRedisplay;
}

void FicheSalarie::declareDates()
{
    F_RENSSAL& p = personnel_;
    auto& societe = p.FP_Societe_;
    const Day* embauche = &societe.DateDEmbauche;
    const auto date = [this](int fonction, RegleDate regle) {
        onField(fonction, dateHandler(lue_, std::move(regle)));
    };
    const auto anciennete = [this](Real4& mois) {
        return [this, &mois](DayNumber jour) { proposeAnciennete(mois, jour); };
    };
    const auto libre = [this] { return lue_.FP_EtatPaieComplementaire == 0; };

    dependant(ChampFiche::Embauche, libre, {},
              [this](FieldCall& call) { return saisitEmbauche(call); });
    dependant(
        ChampFiche::Depart, [=] { return libre() && *embauche != 0; }, {},
        [&p, embauche](FieldCall& call) {
            if (!call.changed())
                return Answer::Yes;
            const bool valid = dateInOrder(typedDate(call), *embauche) &&
                               ControleDateDepartSalarie(p, typedDate(call));
            return valid ? Answer::YesRedisplay : Answer::No;
        });
    date(ChampFiche::DateAnciennete, {.change = anciennete(p.FP_Conges_.AncienneteSociete)});
    date(ChampFiche::EntreeProfession, {.change = [&p](DayNumber jour) {
             p.FP_InfosDADSU_.AncienneteProf = float(ancienneteEnMois(jour));
         }});

    date(ChampFiche::EntreeEtablissement, {.apres = embauche,
                                           .emporte = {&p.FP_Etab_.DateDeSortie},
                                           .change = anciennete(p.FP_Conges_.AncienneteEtab)});
    date(ChampFiche::SortieEtablissement, finDe(p.FP_Etab_.DateDEntree));
    date(ChampFiche::EntreePoste, {.apres = embauche,
                                   .emporte = {&p.FP_Affectation_.DateSortie},
                                   .change = anciennete(p.FP_Conges_.AnciennetePoste)});
    date(ChampFiche::SortiePoste, finDe(p.FP_Affectation_.DateEntree));
    date(ChampFiche::DebutContrat,
         {.apres = embauche, .avant = &societe.DateDepart, .emporte = {&p.FP_Contrat_.DateFint}});
    date(ChampFiche::FinContrat, finDe(p.FP_Contrat_.DateDebutt));
    date(ChampFiche::FinEssai, {.apres = embauche});
    date(ChampFiche::FinService, {.apres = &p.FP_Armee_.DateDebut,
                                  .condition = [&p] { return serviceNationalEffectue(p); }});

    auto& das = p.FP_DAS_;
    date(ChampFiche::EntreeDAS1,
         {.emporte = {&das.DateSortie_1, &das.DateEntree_2, &das.DateSortie_2}});
    date(ChampFiche::SortieDAS1, finDe(das.DateEntree_1, {&das.DateEntree_2, &das.DateSortie_2}));
    date(ChampFiche::EntreeDAS2, finDe(das.DateSortie_1, {&das.DateSortie_2}));
    date(ChampFiche::SortieDAS2, finDe(das.DateEntree_2));

    constexpr int premiereBorneLibre = 54;
    onValidate(ChampFiche::PeriodeLibre, [&libres = p.FP_Libres](FieldCall& call) {
        const std::array<DayNumber, 4> bornes{libres.FDate1Debut, libres.Fdate1Fin,
                                              libres.FDate2Debut, libres.Fdate2Fin};
        const int rang = call.field.CodeChamp - premiereBorneLibre;
        const DayNumber autre = bornes.at(rang ^ 1);
        return yesIf(!call.changed() || (rang % 2 ? dateInOrder(typedDate(call), autre)
                                                  : dateInOrder(typedDate(call), 0, autre)));
    });

    // Seniorities are kept in months, and also shown in years.
    constexpr int groupeAnnees = 205;
    constexpr int premierChampAnnees = 20;
    bindGroup(groupeAnnees, [this, &p](int numero) {
        const std::array<float, 4> mois{p.FP_Conges_.AncienneteSociete, p.FP_Conges_.AncienneteEtab,
                                        p.FP_Conges_.AnciennetePoste,
                                        p.FP_InfosDADSU_.AncienneteProf};
        const int rang = numero - premierChampAnnees;
        return ValueRef(annees_.at(rang) = mois.at(rang) / 12);
    });
    for (const int fonction : {ChampFiche::AncienneteEtablissement, ChampFiche::AnciennetePoste,
                               ChampFiche::AncienneteSociete})
        dependant(fonction, {});
}

// The three periods of leave follow one another; the three stoppages are independent.
void FicheSalarie::declareDatesDeConges()
{
    auto& conges = personnel_.FP_Conges_;
    const Day& embauche = personnel_.FP_Societe_.DateDEmbauche;
    const std::vector<Day*> suite{&conges.DateDebutConges1, &conges.DateFinConges1,
                                  &conges.DateDebutConges2, &conges.DateFinConges2,
                                  &conges.DateDebutConges3, &conges.DateFinConges3};
    constexpr std::array fonctions{76, 71, 74, 72, 75, 73}; // in the same order
    for (std::size_t rang = 0; rang < suite.size(); ++rang) {
        RegleDate regle{.apres = rang == 0 ? &embauche : suite[rang - 1], .suit = rang != 0};
        regle.emporte.assign(suite.begin() + rang + 1, suite.end());
        onField(fonctions[rang], dateHandler(lue_, std::move(regle)));
    }

    onField(ChampFiche::DebutArret, [this, &embauche](FieldCall& call) {
        TPeriodeArret& arret = arretDuChamp(personnel_, call.field);
        const auto effaceMotif = [&arret](DayNumber debut) {
            if (debut == 0)
                arret.Type.clear();
        };
        return dateHandler(
            lue_, {.apres = &embauche, .emporte = {&arret.Fin}, .change = effaceMotif})(call);
    });
    onField(ChampFiche::FinArret, [this](FieldCall& call) {
        return dateHandler(lue_, finDe(arretDuChamp(personnel_, call.field).Debut))(call);
    });
}

} // namespace ravo
