// The handlers that every report's mask may name. A field's code is its column.
#include "core/report-objects/report_run.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/amount_in_words.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/records/F_CST.h"
#include "core/payroll/employees/criteria.h"
#include "core/printing/output/print_output.h"
#include "core/report-objects/counted_payslips.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

enum Handler {
    LibelleColonne = 52,
    CumuleColonne = 54,
    ValeurColonne = 55,
    PositionneCumul = 56,
    LibelleNiveau = 57,
    PremierNiveau = 61,
    DernierNiveau = 67,
    EnregistreColonne = 87,
    FixeSigne = 99,
    ValeurTableau = 147,
    AImprimer = 171,
    EnEquivalence = 172,
    MarqueDeSens = 207,
    NonNul = 208,
    PositionneEtablissement = 211,
};
constexpr std::array columnHeads{51, 151, 152, 153, 154};

constexpr int champEffectif = 250;        // with handler 55: counts the employees
constexpr int champsTotauxGeneraux = 100; // with handler 147: from this number on
constexpr int cumulParDefaut = 120;
enum ChampNiveau { Nom = 10, CodeOuDebut = 11, SiBornes = 12, BorneFin = 13 };
enum ChampSens { Debit = 51, Credit = 52 };
enum Label { Salaries = 105, Total = 109, Societe = 119 };

// What a report of the open month lacks, and why.
QString missingPay(TObjetEditionGA& edition)
{
    const bool ofPay = edition.selectionParPeriode || edition.traits.ecrituresDetaillees;
    if (!ofPay || !EstDansMoisDePaie(edition.debut, edition.fin) ||
        !parametresPaie().PP_Mois_Ouvert)
        return {};
    if (askRapport(edition.periode()).sansBulletinEnCours)
        return programText(u"PRV005").arg(
            FormateDate(SocieteCourante->DonnePAI().DonneMoisDePaie().fin));
    return nonCalcules(edition.traitement, edition.salarie->SA_No_Salarie,
                       edition.selectionManuelle);
}

// A zero is left blank on a page, and written in a data file.
Answer printsUnlessZero(double valeur)
{
    return yesIf(valeur != 0 || isDataFile(GenreDestination()));
}

int columnOfItem(const CelluleEdition& cellule)
{
    switch (cellule.type) {
    case TypeValeur::Element:
        return cellule.numero;
    case TypeValeur::BaseCotisation:
        return ColonneRubrique::BaseCotisation;
    case TypeValeur::Base:
        return int(Element::Base);
    case TypeValeur::MontantSalarial:
    case TypeValeur::EnLettres:
        return int(Element::MontantSalarial);
    case TypeValeur::MontantPatronal:
        return int(Element::MontantPatronal);
    case TypeValeur::Nombre:
        return int(Element::Nombre);
    default:
        return -1;
    }
}

// 0 for a cell that has none.
int runningTotalOf(const CelluleEdition& cellule)
{
    if (cellule.type >= TypeValeur::Premier)
        return cellule.type % 2 == 0 ? 0 : (cellule.type - TypeValeur::Premier) / 2 + 1;
    const int column = columnOfItem(cellule);
    return column == int(Element::MontantSalarial)   ? TotauxColonnes::Salarial
           : column == int(Element::MontantPatronal) ? TotauxColonnes::Patronal
                                                     : 0;
}

bool isTotalled(const CelluleEdition& cellule)
{
    const int column = columnOfItem(cellule);
    return cellule.type != TypeValeur::Hommes && cellule.type != TypeValeur::Femmes &&
           column != int(Element::TauxSalarial) && column != int(Element::TauxPatronal);
}

// A deduction takes 7 hours at 14,14: only what it comes to is negative.
bool hasSign(const CelluleEdition& cellule)
{
    const int column = columnOfItem(cellule);
    return isTotalled(cellule) && column != int(Element::Nombre) && column != int(Element::Base);
}

} // namespace

void TObjetEditionGA::declarePrintFields()
{
    const auto inColumn = [this](int handler, std::function<Answer(FieldCall&, Colonne&)> print) {
        onField(handler, [this, print](FieldCall& call) {
            Colonne* shown = colonneDe(call.field);
            return shown ? print(call, *shown) : Answer::No;
        });
    };
    for (const int handler : columnHeads)
        inColumn(handler, [](FieldCall&, Colonne&) { return Answer::Yes; });
    inColumn(LibelleColonne, [](FieldCall&, Colonne&) { return Answer::Yes; });

    std::vector<int> cells{TypeValeur::Element, TypeValeur::EnLettres};
    for (int type = TypeValeur::BaseCotisation; type <= TypeValeur::Femmes; ++type)
        cells.push_back(type);
    for (int type = TypeValeur::Premier; type <= TypeValeur::Dernier; ++type)
        cells.push_back(type);
    for (const int type : cells)
        inColumn(type, [this](FieldCall& call, Colonne&) { return printCellule(call); });

    inColumn(CumuleColonne, [this](FieldCall& call, Colonne&) {
        if (premierPassage(call.field))
            montantCourant += call.value.number();
        return Answer::Yes;
    });
    inColumn(ValeurColonne, [this](FieldCall& call, Colonne&) { return printsCumul(call); });
    inColumn(EnregistreColonne, [this](FieldCall& call, Colonne& shown) {
        const bool counts = shown.isSalarie() && (call.value.number() != 0 || lignesAZero);
        const int type = shown.ligne.salarie.SA_Civilite ? TypeValeur::Femmes : TypeValeur::Hommes;
        if (counts && premierPassage(call.field))
            OBJETEDI_ConstruitCleTri(shown, {cleLigne, type}, 1);
        return Answer::Yes;
    });
    inColumn(ValeurTableau, [this](FieldCall& call, Colonne&) {
        const int numero = call.field.CodeChamp;
        const bool general = numero >= champsTotauxGeneraux;
        const int rang = numero % 10 == 0 ? 10 : numero % 10;
        call.value.setNumber((general ? totauxGeneraux : totauxGroupe)(
            std::max(DeuxChiffresEnNombre(call.field.Code), 1), rang));
        return Answer::Yes;
    });

    onField(PositionneCumul, [this](FieldCall& call) {
        const int numero = DeuxChiffresEnNombre(call.field.Code);
        const F_CST* cumul =
            evaluation().donnees->constanteDuCumul(numero == 0 ? cumulParDefaut : numero);
        *files().add<F_CST>() = cumul ? *cumul : F_CST();
        return yesIf(cumul);
    });
    onField(LibelleNiveau, [this](FieldCall& call) {
        call.value.setText(levelCaption());
        return Answer::Yes;
    });
    for (int handler = PremierNiveau; handler <= DernierNiveau; ++handler)
        onField(handler, [this](FieldCall& call) { return printsLevel(call); });
    onField(PositionneEtablissement, [this](FieldCall&) {
        if (niveaux.empty() || colonnes.empty())
            return Answer::No;
        readEtablissement(courante_.codes.front());
        return yesIf(niveaux.front().Rupture && isInside(1));
    });

    onField(FixeSigne, [this](FieldCall&) {
        avecSigne = detail || phase != Phase::Totaux;
        return Answer::Yes;
    });
    onField(AImprimer, [](FieldCall& call) { return yesIf(call.event == FieldEvent::Print3); });
    onField(EnEquivalence, [this](FieldCall& call) {
        const int rang = DeuxChiffresEnNombre(call.field.Code);
        call.value.setNumber(ConvertitEnMonnaieEquivalence(
            rang == TotauxColonnes::Troisieme ? montantCourant : totauxGroupe(1, rang)));
        return Answer::Yes;
    });
    onField(MarqueDeSens, [this](FieldCall& call) {
        const int numero = call.field.CodeChamp;
        return yesIf(!(numero == Debit && dernierSens == 1) &&
                     !(numero == Credit && dernierSens == 0));
    });
    onField(NonNul, [](FieldCall& call) { return yesIf(call.value.number() != 0); });
}

// --- Amount cells

double TObjetEditionGA::ValeurCumul(const CelluleEdition& cellule)
{
    const int column = columnOfItem(cellule);
    return column < 0 ? 0 : rubriquesDe(cellule.colonne).valeur(rubrique->RU_Rubrique, column);
}

double TObjetEditionGA::ValeurRubriqueLigne(const CelluleEdition& cellule)
{
    return totaux.ValeurElement(cellule.colonne.groupe, {cleLigne, cellule.type, cellule.numero});
}

double TObjetEditionGA::ValeurRubrique(const CelluleEdition& cellule)
{
    return totaux.ValeurElement({}, {cleLigne, cellule.type, cellule.numero});
}

bool baseIsPrice(int formule)
{
    return roleInFormula(formule, Element::Nombre) == Role::Factor &&
           roleInFormula(formule, Element::Base) == Role::Factor;
}

bool TObjetEditionGA::sAdditionne(const CelluleEdition& cellule) const
{
    return isTotalled(cellule) &&
           !(columnOfItem(cellule) == int(Element::Base) && baseIsPrice(rubrique->RU_Formule));
}

void TObjetEditionGA::EnregistreValeur(const CelluleEdition& cellule, double valeur)
{
    if (cellule.colonne.isSalarie() && sAdditionne(cellule))
        OBJETEDI_ConstruitCleTri(cellule.colonne, {cleLigne, cellule.type, cellule.numero}, valeur);
}

double TObjetEditionGA::valeurDe(const CelluleEdition& cellule)
{
    Colonne& shown = cellule.colonne;
    if (shown.genre == GenreColonne::Total)
        return ValeurRubrique(cellule);
    if (shown.genre == GenreColonne::Groupe)
        return ValeurRubriqueLigne(cellule);

    const double valeur = ValeurCumul(cellule);
    return valeur != 0 && hasSign(cellule) ? valeur * facteur : valeur;
}

Answer TObjetEditionGA::printCellule(FieldCall& call)
{
    const DescripteurChamp& champ = call.field;
    const CelluleEdition cellule{*colonneDe(champ), champ.NoFonction, champ.CodeChamp, &champ};
    const double valeur = valeurDe(cellule);
    if (valeur != 0 && premierPassage(champ)) {
        EnregistreValeur(cellule, valeur);
        addToRunningTotals(cellule, std::max(DeuxChiffresEnNombre(champ.Code), 1), valeur);
    }
    if (cellule.type == TypeValeur::EnLettres)
        call.value.setText(SOMLET_MontantEnLettres(
            valeur, {.decimales = parametresPaie().PP_NbDecimales_Montant, .capacite = champ.LG}));
    else
        call.value.setNumber(valeur);
    return printsUnlessZero(valeur);
}

void TObjetEditionGA::addToRunningTotals(const CelluleEdition& cellule, int numero, double valeur)
{
    const int rang = runningTotalOf(cellule);
    if (rang == 0)
        return;
    const bool own = cellule.type >= TypeValeur::Premier;
    if (!own)
        montantCourant += valeur;
    if (own || CompteDansLesTotaux(cellule)) {
        totauxGroupe.add(numero, rang, valeur);
        totauxGeneraux.add(numero, rang, valeur);
    }
}

// The field's number is that of a cumul.
Answer TObjetEditionGA::printsCumul(FieldCall& call)
{
    Colonne& shown = *colonneDe(call.field);
    const int numero = call.field.CodeChamp;
    const CleTotal cle{{numero}, TypeValeur::Cumul};
    const double valeur = !shown.isSalarie()        ? totaux.ValeurElement(shown.groupe, cle)
                          : numero == champEffectif ? 1
                                                    : OBJETEDI_ValeurColonne(shown, numero);
    if (valeur != 0 && premierPassage(call.field)) {
        if (shown.isSalarie())
            OBJETEDI_ConstruitCleTri(shown, cle, valeur);
        montantCourant += valeur;
    }
    call.value.setNumber(valeur);
    return yesIf(numero != champEffectif || !shown.isSalarie());
}

// --- Levels

// Whether all the columns belong to one group of this level, and are not that group's totals.
bool TObjetEditionGA::isInside(int niveau) const
{
    return !colonnes.empty() && (phase != Phase::Totaux || niveau < colonnes.front().niveau);
}

Answer TObjetEditionGA::printsLevel(FieldCall& call)
{
    const int niveau = call.field.NoFonction - PremierNiveau + 1;
    if (niveau > std::ssize(niveaux))
        return Answer::No;
    const Critere& critere = niveaux[niveau - 1];
    const bool open = critere.Rupture && isInside(niveau);
    switch (call.field.CodeChamp) {
    case Nom:
        call.value.setText(NomDuNiveau(critere.No));
        break;
    case CodeOuDebut:
        call.value.setText(open ? courante_.codes[niveau - 1] : critere.BorneInf.text());
        break;
    case SiBornes:
        return yesIf(!open);
    case BorneFin:
        call.value.setText(open ? QString() : critere.BorneSup.text());
        break;
    }
    return Answer::Yes;
}

QString TObjetEditionGA::levelCaption()
{
    if (phase != Phase::Totaux)
        return LibelleCodeC(Salaries);
    const Colonne& first = colonnes.front();
    const QString name =
        first.niveau == 0 ? LibelleCodeC(Societe) : NomDuNiveau(first.groupe.critere);
    return traits.totauxNommes ? LibelleCodeC(Total) + u' ' + name : name;
}

// "Établissement 1 Siège  ·  Service ADM Administration", for the groups that the pass lies in.
QString TObjetEditionGA::describeLevels()
{
    QStringList groups;
    for (int niveau = 1; run_ && niveau <= std::ssize(niveaux); ++niveau) {
        const Critere& critere = niveaux[niveau - 1];
        const bool itsTotals =
            colonnesParPasse == 1 && phase == Phase::Totaux && niveau == colonnes.front().niveau;
        // Without a break, the groups share the page.
        const bool alone = critere.Rupture || (critere.Total && pageParGroupe &&
                                               (phase == Phase::Totaux || colonnesParPasse == 1));
        if (!alone || !(isInside(niveau) || itsTotals))
            continue;
        const QString code = courante_.codes[niveau - 1];
        groups << QString("%1 %2 %3")
                      .arg(NomDuNiveau(critere.No), code, LibelleDuGroupe({critere.No, code}))
                      .simplified();
    }
    if (run_) {
        if (!run_->missingPay) {
            QStringList missing{missingPay(*this),
                                selectionManuelle ? "" : ditHorsNiveau(traitement)};
            missing.removeAll({});
            run_->missingPay = missing.join("  ·  ");
        }
        if (!run_->missingPay->isEmpty())
            groups << *run_->missingPay;
    }
    return groups.join("  ·  ");
}

} // namespace ravo
