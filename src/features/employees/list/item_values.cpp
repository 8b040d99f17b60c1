#include "features/employees/list/item_values.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/payslip_line.h"
#include "features/employees/list/amount_lists.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int listeRubriques = 2;
constexpr int listeCumuls = 6;
constexpr int champValeur = 421;
constexpr int groupeLigne = 24;
constexpr int premierElement = 201;
constexpr int rubriqueParCode = 2;
constexpr int constanteParNumero = 2;

// In the order of fields 201 to 211.
constexpr Element elements[] = {
    Element::Nombre,          Element::Base,          Element::TauxSalarial,
    Element::MontantSalarial, Element::TauxPatronal,  Element::MontantPatronal,
    Element::Plafond,         Element::Plancher,      Element::RapportTB,
    Element::RapportTC,       Element::BaseCotisation};

// How an element shows, given which of the two amounts were typed in place of being calculated.
Answer etatDe(Element element, int formule, bool salarialSaisi, bool patronalSaisi)
{
    const auto unlessUseless = [&](bool useless) {
        return useless || !formulaUses(formule, element) ? Answer::Hidden : Answer::Yes;
    };
    const auto amount = [&](bool saisi) {
        if (formule == FormuleTotal)
            return Answer::Totalled;
        return saisi || formule == FormuleMontant ? Answer::Yes : Answer::Calculated;
    };
    switch (element) {
    case Element::Nombre:
    case Element::Base:
        return unlessUseless(salarialSaisi && patronalSaisi);
    case Element::TauxSalarial:
        return unlessUseless(salarialSaisi);
    case Element::TauxPatronal:
        return unlessUseless(patronalSaisi);
    case Element::MontantSalarial:
        return amount(salarialSaisi);
    case Element::MontantPatronal:
        return amount(patronalSaisi);
    default:
        return Answer::Yes;
    }
}

} // namespace

ListeValeurs::ListeValeurs(const ProfilListe& profil, const QString& matricule)
    : ListeSalaries(profil, nullptr, matricule)
{
    bind(groupeLigne, 198, ligne_.code);
    bind(groupeLigne, 199, ligne_.intitule);
    for (int number = premierElement; Valeur & valeur : ligne_.valeurs)
        bind(groupeLigne, number++, valeur.operande);
    onField(champValeur, [this](FieldCall& call) {
        return ligne_.valeurs.at(call.field.CodeChamp - premierElement).etat;
    });
    const auto show = [this](const Ligne& ligne) { ligne_ = ligne; };
    MemoryRows::declare(*this, listeRubriques, rubriques_, show);
    MemoryRows::declare(*this, listeCumuls, cumuls_, show);
}

void ListeValeurs::ligneChoisie()
{
    ListeSalaries::ligneChoisie();
    rubriques_.clear();
    cumuls_.clear();
    if (nbLignes() > 0 && canReadPayslip() &&
        LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Tout)) {
        loadRubriques();
        loadCumuls();
    }
    ReappliqueModes(*this, {familleDetail});
}

void ListeValeurs::loadRubriques()
{
    const File<F_BMOD> modele = files().add<F_BMOD>();
    PrepareCleBulletinModele(modele, personnel->FP_Salaire_.BulletinModele);
    Lire_Mod_0(files(), found(SCHERCHER(modele, 1)) ? BMOD_DonneCompteurNumero(modele) : 0);
    for (const F_RUB& rubrique : records(files().add<F_RUB>(), rubriqueParCode)) {
        if (LigneBulletin(Get_PBulletinSalarie(files()), rubrique))
            rubriques_.push_back(SAL_L_ChargeLigneRubrique(rubrique, Get_PBulletinModele(files())));
    }
}

ListeValeurs::Ligne ListeValeurs::SAL_L_ChargeLigneRubrique(const F_RUB& rubrique,
                                                            const Class_BulletinModele& modele)
{
    const LigneBulletin bulletin(Get_PBulletinSalarie(files()), rubrique);
    // Null when neither the payslip nor the model gives a value.
    const auto saisi = [&](Element element) -> const Operand* {
        if (bulletin.operande(element).isEntered())
            return &bulletin.operande(element);
        const Operand* inherited = operandeDeModele(modele, rubrique, element);
        return inherited && inherited->isEntered() ? inherited : nullptr;
    };
    const bool salarial = saisi(Element::MontantSalarial);
    const bool patronal = !bulletin.cotisation() || saisi(Element::MontantPatronal);

    Ligne ligne{QString::number(rubrique.RU_Rubrique), rubrique.RU_Intitule};
    for (std::size_t rank = 0; rank < std::size(elements); ++rank) {
        const Element element = elements[rank];
        if (!bulletin.has(element))
            continue;
        const Operand* given = saisi(element);
        ligne.valeurs[rank] = {given ? *given : operandeDeRubrique(rubrique, element),
                               etatDe(element, rubrique.RU_Formule, salarial, patronal)};
    }
    return ligne;
}

void ListeValeurs::loadCumuls()
{
    const File<F_CST> constante = files().add<F_CST>();
    const auto add = [&](int numero, const Operand& valeur, const QString& intitule = {}) {
        if (!valeur.isCode() && valeur.value() == 0)
            return;
        BSEL_D_PoseCleTypeNumero(constante, ConstanteCumul, numero);
        const bool named = found(SCHERCHER(constante, constanteParNumero));
        cumuls_.push_back({named ? constante->CT_Code.text() : QString::number(numero),
                           named ? constante->CT_Intitule.text() : intitule,
                           {{{valeur, Answer::Yes}}}});
    };
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(files());
    for (const F_CUMSAL* cumul : cumuls.lignes<F_CUMSAL>())
        add(cumul->VB_Numero, cumul->VB_.ElementCum);
    for (const F_CUM2SAL* acompte : cumuls.lignes<F_CUM2SAL>()) {
        const auto& valeurs = acompte->VC_Cumul_;
        const double paye = valeurs.ValeurAVerser;
        add(acompte->VC_Numero, paye != 0 ? Operand::ofValue(paye) : valeurs.ElementAVerser,
            libelleAcompte(acompte->VC_Numero));
    }
}

} // namespace ravo
