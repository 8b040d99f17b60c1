#include "features/reports/payroll/items/contribution_reports.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/amount_in_words.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/datamodel/tables/postal_address.h"
#include "core/report-objects/counted_payslips.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"

namespace ravo {

namespace {

constexpr int labelPremiereListe = 115;
constexpr int lignesParBordereau = 21;
constexpr int champEffectif = 69;
constexpr int champOrganisme = 118;
enum Effectif { Hommes = 1, Femmes = 2 }; // any other field: both

double bothShares(const TotauxColonnes& totaux)
{
    return totaux(1, TotauxColonnes::Salarial) + totaux(1, TotauxColonnes::Patronal);
}

bool hasBase(const F_RUB& item)
{
    return roleInFormula(item.RU_Formule, Element::Base) != Role::Unused;
}

} // namespace

// --- The lists

void TObjetCot::CreeEnvironnement()
{
    TObjetEditionRubriques::CreeEnvironnement();
    index = indexParCaisse;
    sousTitre = LibelleCodeC(labelPremiereListe + genre - GenreEdition::CotisationsSalariales);
    if (genre == GenreEdition::CotisationsSalariales)
        montantsMontres = {TypeValeur::MontantSalarial};
    else if (genre == GenreEdition::CotisationsPatronales)
        montantsMontres = {TypeValeur::MontantPatronal};
}

// --- The statement

void TObjetERC::CreeEnvironnement()
{
    TObjetEditionRubriques::CreeEnvironnement();
    index = indexParCaisse;
    detail = false;
    bindComputed("totalDeLaCaisse", [this] { return bothShares(totauxGroupe); });
    bindComputed("totalDesCaisses", [this] { return bothShares(totauxGeneraux); });
}

void TObjetERC::MemoriseChoix()
{
    historique = true;
    F_SEL& criteres = traitement.criteres();
    for (int rank = 0; rank + 1 < criteres.SE_NbCriteres; ++rank)
        criteres.SE_Ventil[rank].Total = true;
}

void TObjetERC::AvantTri()
{
    dejaComptes_.clear();
    std::set<int> seen;
    for (const LigneSelection& ligne : lignes) {
        if (!seen.insert(ligne.salarie.SA_No_Salarie).second)
            dejaComptes_[ligne.salarie.SA_No_Salarie];
    }
}

void TObjetERC::ApresLigne(Colonne& colonne)
{
    const auto& payees = rubriquesDe(colonne).lignes();
    const int sexe = colonne.ligne.salarie.SA_Civilite ? TypeValeur::Femmes : TypeValeur::Hommes;
    std::set<CleTotal> effectifs;
    for (const F_RUB& item : rubriques) {
        const int code = item.RU_Rubrique;
        for (auto ligne = payees.lower_bound({code, std::numeric_limits<double>::lowest()});
             ligne != payees.end() && ligne->first.numero == code; ++ligne) {
            const ValeursRubrique& valeurs = ligne->second;
            if (!lignesAZero && sansBruit(valeurs[Element::MontantSalarial]) == 0 &&
                sansBruit(valeurs[Element::MontantPatronal]) == 0)
                continue;
            takeRubrique(item);
            if (roleInFormula(item.RU_Formule, Element::TauxSalarial) != Role::Unused)
                cleLigne = ligne->first;
            const auto file = [&](int type, Element element) {
                OBJETEDI_ConstruitCleTri(colonne, {cleLigne, type}, facteur * valeurs[element]);
            };
            file(TypeValeur::BaseCotisation, Element::BaseCotisation);
            file(TypeValeur::MontantSalarial, Element::MontantSalarial);
            file(TypeValeur::MontantPatronal, Element::MontantPatronal);
            if (hasBase(item))
                file(TypeValeur::Base, Element::Base);
            effectifs.insert({{cleLigne, sexe}, effectifDeLaCaisse(item.RU_Caisse, sexe)});
        }
    }
    for (const CleTotal& cle : effectifs)
        compteUneFois(colonne, cle);
}

// One who was paid in two places counts in each, and once in the group that holds both.
void TObjetERC::compteUneFois(const Colonne& colonne, const CleTotal& cle)
{
    const auto counted = dejaComptes_.find(colonne.ligne.salarie.SA_No_Salarie);
    if (counted == dejaComptes_.end())
        return OBJETEDI_ConstruitCleTri(colonne, cle, 1);
    const QStringList& codes = colonne.ligne.codes;
    for (int depth = 0; depth <= codes.size(); ++depth) {
        if (counted->second.insert({codes.first(depth), cle}).second)
            totaux.OBJETEDI_CumuleTotal(
                depth == 0 ? GroupeTotal() : GroupeTotal{niveaux[depth - 1].No, codes[depth - 1]},
                cle, 1);
    }
}

std::vector<CleLigne> TObjetERC::lignesDeLaRubrique()
{
    if (colonnes.empty())
        return {};
    const GroupeTotal& groupe = colonnes.front().groupe;
    std::vector<CleLigne> found = totaux.lignes(groupe, rubrique->RU_Rubrique);
    // A fund of the same number has only its head-count there.
    std::erase_if(found, [&](const CleLigne& cle) {
        return totaux.ValeurElement(groupe, {cle, TypeValeur::Hommes}) == 0 &&
               totaux.ValeurElement(groupe, {cle, TypeValeur::Femmes}) == 0;
    });
    return found;
}

// --- The slip

void TObjetBordereauUnique::CreeEnvironnement()
{
    TObjetERC::CreeEnvironnement();
    index = indexParCodeDucs;
    avecTotalGeneral = false;
    TRIS_AjouteCritere(traitement, GenreCritere::Etablissement, 1, true, false);
}

void TObjetBordereauUnique::EnregistreGestionnaires()
{
    TObjetERC::EnregistreGestionnaires();
    bind("secondFormulaire", secondFormulaire);
    bindComputed("adresseCaisse",
                 [this] { return adressePostale(organisme_->EC_Adr, caisse->KE_Intitule2); });
    const auto aPayer = [this] {
        return bothShares(totauxGroupe) - organisme_->EC_AcomptesVerses +
               organisme_->EC_Regularisation;
    };
    bindComputed("aPayer", aPayer);
    bindComputed("aPayerEnLettres", [=] {
        return SOMLET_MontantEnLettres(std::max(aPayer(), 0.0),
                                       {.decimales = parametresPaie().PP_NbDecimales_Montant});
    });
    onField(champEffectif, [this](FieldCall& call) { return printEffectif(call); });
    onField(champOrganisme, [this](FieldCall&) {
        readOrganisme();
        return Answer::Yes;
    });
}

Lancement TObjetBordereauUnique::LanceImpression()
{
    masque = secondFormulaire ? "BUCS2" : "BUCS1";
    etablissementsAffilies_.clear();
    etablissementsOublies_.clear();
    SVIDER(organisme_);
    return TObjetERC::LanceImpression();
}

// The establishment where he was paid must deal with one of the funds.
bool TObjetBordereauUnique::Accepte()
{
    const QString code = ligneCourante().salarie.ET_Etablissement;
    const auto [known, isNew] = etablissementsAffilies_.try_emplace(code);
    if (isNew) {
        FileOwner apart;
        const auto adresse = apart.files().add<F_ETC>();
        PrepareCleAdresseOrganismeNumero(*adresse, code, std::max(premiereCaisse, 1));
        known->second = hasRecord(SCHERCHER(adresse, 2)) && adresse->ET_Code.text() == code &&
                        (derniereCaisse == 0 || adresse->EC_NoCaisse <= derniereCaisse);
    }
    if (!known->second && !etablissementsOublies_.contains(code) &&
        cotiseAuxCaisses(ligneCourante().salarie))
        etablissementsOublies_.insert(code);
    return known->second;
}

bool TObjetBordereauUnique::cotiseAuxCaisses(const F_SAL& salarie)
{
    const RubriquesPayees payees = paie_.rubriques(salarie, askRapport(periode()));
    for (const F_RUB& item : records(openFile<F_RUB>(), 1)) {
        if (item.RU_Caisse >= std::max(premiereCaisse, 1) &&
            (derniereCaisse == 0 || item.RU_Caisse <= derniereCaisse) &&
            payees.valeur(item.RU_Rubrique, ColonneRubrique::MontantGlobal) != 0)
            return true;
    }
    return false;
}

void TObjetBordereauUnique::TesteSelection(ScreenAnswer&)
{
    constexpr int sansRattachement = 5409;
    const QStringList oublies(etablissementsOublies_.begin(), etablissementsOublies_.end());
    if (!oublies.isEmpty())
        MAIN_AfficheMessage(Boite::Information, sansRattachement, oublies.join(", "));
}

// The establishment's own address and number for the fund, else the company's.
void TObjetBordereauUnique::readOrganisme()
{
    if (organisme_->ET_Code == etablissement->ET_Code && organisme_->EC_NoCaisse == caisse->KE_Code)
        return;
    PrepareCleAdresseOrganismeNumero(*organisme_, etablissement->ET_Code, caisse->KE_Code);
    if (caisse->KE_Code != 0 && found(SCHERCHER(organisme_, 2)))
        return;
    SVIDER(organisme_);
    CopieCaisseVersAdresseOrganisme(*caisse, *organisme_);
}

Answer TObjetBordereauUnique::printEffectif(FieldCall& call)
{
    const auto count = [this](int type) {
        return totaux.ValeurElement(colonnes.front().groupe,
                                    effectifDeLaCaisse(caisse->KE_Code, type));
    };
    const int numero = call.field.CodeChamp;
    call.value.setNumber((numero == Femmes ? 0 : count(TypeValeur::Hommes)) +
                         (numero == Hommes ? 0 : count(TypeValeur::Femmes)));
    return Answer::Yes;
}

bool TObjetBordereauUnique::FicheSuivante(bool premiere)
{
    if (premiere || retenue)
        lignesImprimees_ = 0;
    else
        ++lignesImprimees_;
    return TObjetERC::FicheSuivante(premiere);
}

// Empty lines give every slip the same height.
void TObjetBordereauUnique::EtapeVersTotauxGroupe()
{
    etat = lignesImprimees_ < lignesParBordereau ? Etat::Remplissage : Etat::TotauxGroupe;
}

void TObjetBordereauUnique::EtapeRemplissage()
{
    ++lignesImprimees_;
    EtapeVersTotauxGroupe();
}

void TObjetBordereauUnique::EtapeRazTotauxGroupe()
{
    TObjetERC::EtapeRazTotauxGroupe();
    nouvellePage = !finDonnees;
}

const AtStartUp atStartUp([] {
    enum Ecran { Cotisations = 5401, BordereauUnique = 5403 };
    const auto registers = [](int commande, const DescriptionEdition& description) {
        registerReport({.numero = commande, .travaux = {Travail::LectureDuPlan}}, description);
    };
    using namespace GenreEdition;
    registers(153, {CotisationsSalariales, Cotisations, 0, "COTSAL", fabriqueDe<TObjetCot>});
    registers(154, {CotisationsPatronales, Cotisations, 0, "COTPAT", fabriqueDe<TObjetCot>});
    registers(155, {CotisationsGlobales, Cotisations, 0, "COTGLOB", fabriqueDe<TObjetCot>});
    registers(156, {EtatDesCotisations,
                    Cotisations,
                    0,
                    "ETATCOT",
                    fabriqueDe<TObjetERC>,
                    {.totauxNommes = true}});
    registerReport(540, {Bordereau,
                         BordereauUnique,
                         0,
                         "BUCS1",
                         fabriqueDe<TObjetBordereauUnique>,
                         {.caissesChoisissent = true, .totauxNommes = true}});
});

} // namespace ravo
