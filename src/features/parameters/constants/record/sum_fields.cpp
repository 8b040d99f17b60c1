// The fields of the sums (period, lines, nature), of the answers and of the cumuls.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/question_kinds.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "features/parameters/constants/groups/cumul_chooser.h"
#include "features/parameters/constants/record/constant_record.h"
#include "features/parameters/constants/record/plain_chooser.h"
#include "features/parameters/constants/record/sum_lines.h"
#include "features/parameters/items/items.h"
#include "features/parameters/models/models.h"
#include "toolkit/screens/lists/memory_rows.h"

#include <algorithm>

namespace ravo {
namespace {

enum Champ {
    ListeRubriques = 43,
    ListeCumuls = 44,
    GrilleDefauts = 45,
    AnneeDeReference = 56,
    CelluleDefaut = 59,
};
enum Liste { Rubriques = 3, Cumuls = 4, Defauts = 5 };

constexpr int groupeDefaut = 204;
constexpr int boiteSuppression = 38;
constexpr Byte defautModifie = 0x10;

namespace Message {
constexpr int ValeurConservee = 8;
constexpr int SupprimerUne = 72;
constexpr int SupprimerPlusieurs = 471;
constexpr int DerniereRubrique = 476;
} // namespace Message

template <typename R, typename Entry>
std::vector<CodeEtIntitule> codesOf(int index, const Entry& entry)
{
    TBaseF files;
    std::vector<CodeEtIntitule> codes;
    for (const R& record : records(files.add<R>(), index))
        codes.push_back(entry(record));
    return codes;
}

std::vector<CodeEtIntitule> modeles()
{
    return codesOf<F_BMOD>(1, [](const F_BMOD& modele) {
        return CodeEtIntitule{QString::number(modele.BM_Code), modele.BM_Intitule};
    });
}

std::vector<CodeEtIntitule> natures()
{
    return codesOf<F_GHR>(1, [](const F_GHR& nature) {
        return CodeEtIntitule{nature.NE_Code, nature.NE_Intitule};
    });
}

std::vector<CodeEtIntitule> questions()
{
    return codesOf<F_QUESTION>(2, [](const F_QUESTION& question) {
        return CodeEtIntitule{question.QUEST_Code, question.QUEST_Intitule};
    });
}

int natureDeLaQuestion(const QString& code)
{
    TBaseF files;
    const auto question = files.add<F_QUESTION>();
    PrepareCleQuestion(*question, code);
    return found(SCHERCHER(question, 2)) ? int(question->QUEST_NatureDeLaQuestion)
                                         : NatureQuestion::Toutes;
}

QString nomsDesMontants(int montants)
{
    constexpr int tableMontants = 4207;
    QStringList noms;
    for (int bit = 0; bit < 4; ++bit) {
        if (montants >> bit & 1)
            noms << LibelleCodeTable(tableMontants, bit + 1).trimmed();
    }
    return noms.join(" + ");
}

// Removes the rows selected in a list, once the user has agreed.
template <typename R>
void removeLignes(std::vector<R>& lignes, int liste, bool keepOne)
{
    const std::vector<std::size_t> rows = lignesChoisies(liste);
    if (rows.empty())
        return bip_erreur();
    if (keepOne && rows.size() == lignes.size()) {
        MAIN_AfficheMessage(Boite::Information, Message::DerniereRubrique);
        return;
    }
    const int question = rows.size() == 1 ? Message::SupprimerUne : Message::SupprimerPlusieurs;
    if (MAIN_AfficheMessage(Boite::Confirmation, question) != Reponse::Oui)
        return;
    for (const std::size_t row : rows)
        lignes.erase(lignes.begin() + row);
}

// The handler of a list whose buttons add, edit and remove rows.
FieldHandler commandesDeListe(int liste, std::function<void()> add,
                              std::function<void(std::size_t)> edit, std::function<void()> remove)
{
    return [=](FieldCall& call) {
        if (call.command == Commande::Creer)
            add();
        else if (call.command == Commande::Supprimer)
            remove();
        else if (call.command == Commande::Modifier && !lignesChoisies(liste).empty())
            edit(lignesChoisies(liste).back());
        else
            return Answer::Yes;
        return Answer::YesRedisplay;
    };
}

} // namespace

void FicheConstante::changePeriode(PeriodeConstante wanted)
{
    using enum PeriodeConstante;
    fiche.CT_CodeOperateur = int(wanted);
    if (!fiche.CT_Constante2.isCode() || wanted == EnCours || wanted == DeDateADate)
        fiche.CT_Constante2 = Operand::ofCode(u"AA");
    fiche.CT_Constante2.data[0] = 'A';
    if (wanted != DeDateADate)
        fiche.CT_Constante3 = fiche.CT_Constante4 = {};

    const Byte montants = wanted == EnCours ? MontantIntermediaire : 0;
    fiche.CT_Operande2 = montants;
    for (F_CST_RUBRIQUE& ligne : detail_.rubriques)
        ligne.CRB_MontantsACumuler = montants;
    for (F_CST_CUMUL& ligne : detail_.cumuls)
        ligne.CC_MontantsACumuler = montants;
}

// A bound of the period is a date, or a constant that gives one.
void FicheConstante::declareBound(const QString& jour, const QString& constante, Operand& borne)
{
    Day& date = days_[jour];
    bind(jour, date);
    onField(date, [&date, &borne](FieldCall& call) {
        if (call.validating()) {
            const auto day = DayNumber(call.value.integer());
            if (call.changed())
                borne = day == 0 ? Operand()
                                 : Operand::ofValue(dateNumber(day, true), Operand::Entered);
            return Answer::Yes;
        }
        date = borne.isCode() ? 0 : ConvertitNombreEnDate(borne.value()).value_or(0);
        return borne.isCode() ? Answer::Disabled : Answer::Yes;
    });
    const auto validate = [this, &borne](FieldCall& call) {
        if (!call.zoom() && !call.changed())
            return Answer::Yes;
        const QString code = call.value.text();
        Operand named = code.isEmpty() ? Operand() : Operand::ofCode(code, Operand::Entered);
        const Answer answer = CST_ControleCodeConstante(
            named, call.zoom() ? ToucheConstante::Liste : ToucheConstante::Valider,
            ouverture_.force, CST_CodeHorsEdition);
        if (call.zoom() ? answer != Answer::YesRedisplay : !accepts(answer))
            return Answer::No;
        borne = named;
        return Answer::YesRedisplay;
    };
    deriveText(
        constante, [&borne] { return borne.isCode() ? borne.code().text() : QString(); }, validate);
}

void FicheConstante::declarePeriod()
{
    derive("periode", {.read = [this] { return int(periode()); },
                       .write = [this](int choix) { changePeriode(PeriodeConstante(choix)); }});
    // The month or the quarter, then the year, are letters.
    for (const int rank : {0, 1}) {
        char& letter = fiche.CT_Constante2.data[rank];
        derive(rank == 0 ? "mois" : "annee",
               {.read = [&letter] { return std::max(letter - 'A', 0); },
                .write = [&letter](int choix) { letter = char('A' + choix); }});
    }
    declareBound("debut", "constanteDebut", fiche.CT_Constante3);
    declareBound("fin", "constanteFin", fiche.CT_Constante4);
    enabledIf(AnneeDeReference, [this] {
        return periode() >= PeriodeConstante::Mois && periode() <= PeriodeConstante::Annee;
    });
}

void FicheConstante::addRubrique(int code)
{
    std::vector<F_CST_RUBRIQUE>& lignes = detail_.rubriques;
    if (std::ranges::any_of(lignes, [&](const auto& l) { return l.CRB_CodeRubrique == code; }))
        return;
    F_CST_RUBRIQUE& ligne = lignes.emplace_back();
    ligne.CRB_CodeRubrique = code;
    ligne.CRB_Element = Byte(Element::MontantSalarial);
    ligne.CRB_Operation = LigneAjoutee;
    ligne.CRB_MontantsACumuler = periode() == PeriodeConstante::EnCours ? MontantIntermediaire : 0;
}

void FicheConstante::addRubriques()
{
    EnsembleMarques marques;
    if (!ChoisitChamp({.marques = &marques}))
        return;
    const auto rubrique = files().add<F_RUB>();
    for (PositionMarque at = 0; SELECT_LitSuivant(at, rubrique, &marques);)
        addRubrique(rubrique->RU_Rubrique);
}

void FicheConstante::addAllCumuls()
{
    EnsembleMarques plus, moins;
    if (!CUMCST_ChoisitConstantesCumul(plus, &moins))
        return;
    TBaseF apart;
    const auto cumul = apart.add<F_CST>();
    std::vector<F_CST_CUMUL>& lignes = detail_.cumuls;
    for (EnsembleMarques* marques : {&plus, &moins}) {
        for (PositionMarque at = 0; SELECT_LitSuivant(at, cumul, marques);) {
            const auto known =
                std::ranges::find(lignes, cumul->CT_Code, &F_CST_CUMUL::CC_CodeConstanteCumulIndi);
            const bool isNew = known == lignes.end();
            F_CST_CUMUL& ligne = isNew ? lignes.emplace_back() : *known;
            ligne.CC_CodeConstanteCumulIndi = cumul->CT_Code;
            ligne.CC_Operation = marques == &plus ? LigneAjoutee : LigneSoustraite;
            if (isNew && periode() == PeriodeConstante::EnCours)
                ligne.CC_MontantsACumuler = MontantIntermediaire;
        }
    }
}

void FicheConstante::declareLines()
{
    declareChanging({Commande::Creer, Commande::Supprimer});
    for (int cell = 0; cell < int(cells_.size()); ++cell)
        bind(groupeLigne, cell + 1, cells_[cell]);
    const auto choice = [](int table, int value) { return LibelleCodeTable(table, value + 1); };

    std::vector<F_CST_RUBRIQUE>& rubriques = detail_.rubriques;
    MemoryRows::declare(*this, Rubriques, rubriques, [=, this](const F_CST_RUBRIQUE& ligne) {
        const int code = ligne.CRB_CodeRubrique;
        cells_ = {choice(TableConstante::Operations, ligne.CRB_Operation),
                  code == 0 ? QString() : QString::number(code), intituleDeLaRubrique(code),
                  nomsDesMontants(ligne.CRB_MontantsACumuler),
                  choice(TableConstante::Elements, ligne.CRB_Element)};
    });
    onValidate(ListeRubriques, commandesDeListe(
                                   Rubriques, [this] { addRubriques(); },
                                   [&, this](std::size_t row) {
                                       editLignesDeRubriques(rubriques, row, periode(), readOnly());
                                   },
                                   [&] { removeLignes(rubriques, Rubriques, true); }));

    std::vector<F_CST_CUMUL>& cumuls = detail_.cumuls;
    MemoryRows::declare(*this, Cumuls, cumuls, [=, this](const F_CST_CUMUL& ligne) {
        const QString code = ligne.CC_CodeConstanteCumulIndi.text();
        cells_ = {choice(TableConstante::Operations, ligne.CC_Operation), code,
                  intituleConstante(Operand::ofCode(code)),
                  nomsDesMontants(ligne.CC_MontantsACumuler)};
    });
    onValidate(ListeCumuls, commandesDeListe(
                                Cumuls, [this] { addAllCumuls(); },
                                [&, this](std::size_t row) {
                                    editLignesDeCumuls(cumuls, row, periode(), readOnly());
                                },
                                [&] { removeLignes(cumuls, Cumuls, false); }));
}

void FicheConstante::addModeles()
{
    EnsembleMarques marques;
    if (int code = 0; !BMOD_L_ChoisitModele(code, 0, &marques))
        return;
    const auto modele = openFile<F_BMOD>();
    for (PositionMarque at = 0; SELECT_LitSuivant(at, modele, &marques);) {
        if (std::ranges::any_of(detail_.defauts, [&](const F_CSTBMOD& defaut) {
                return defaut.CBM_CodeBMod.get() == modele->BM_Code;
            }))
            continue;
        F_CSTBMOD& defaut = detail_.defauts.emplace_back();
        defaut.CBM_CodeBMod = int(modele->BM_Code);
        // The first operand of an answer is its question, and no value.
        if (fiche.CT_TypeCst != ConstanteReponse)
            defaut.CBM_Defaut = fiche.CT_Constante1;
    }
    std::ranges::sort(detail_.defauts, {}, [](const F_CSTBMOD& d) { return d.CBM_CodeBMod.get(); });
}

void FicheConstante::declareCumul()
{
    const auto resettable = [this] {
        return bool(fiche.CT_Operande2 & OptionCumul::RemisALaCloture);
    };
    derive("remiseALaCloture",
           {.read =
                [=, this] { return resettable() && !(fiche.CT_Operande2 & OptionCumul::Conserve); },
            .write =
                [this](int remise) {
                    if (remise)
                        fiche.CT_Operande2 = fiche.CT_Operande2 & ~OptionCumul::Conserve;
                    else if (MAIN_AfficheMessage(Boite::Question, Message::ValeurConservee) ==
                             Reponse::Oui)
                        fiche.CT_Operande2 = fiche.CT_Operande2 | OptionCumul::Conserve;
                },
            .enabled = resettable});

    std::vector<F_CSTBMOD>& defauts = detail_.defauts;
    MemoryRows::declare(
        *this, Defauts, [&defauts] { return int(defauts.size()); },
        [this, &defauts](std::size_t row) {
            row_ = row;
            const QString code = QString::number(defauts[row].CBM_CodeBMod);
            cells_ = {code, intituleDe(modeles(), code)};
        });
    bindGroup(groupeDefaut, [this, &defauts](int) {
        return ValueRef(row_ < defauts.size() ? defauts[row_].CBM_Defaut : noCell_);
    });
    onValidate(CelluleDefaut, [this, &defauts](FieldCall& call) {
        const Answer answer = enterValeur(call);
        if (answer == Answer::YesRedisplay)
            defauts[row_].ZR_CBM_FlagInfosGenerales |= defautModifie;
        return answer;
    });
    onValidate(GrilleDefauts, [this, &defauts](FieldCall& call) {
        const std::size_t row = row_;
        if (call.command == Commande::Creer)
            addModeles();
        else if (call.command != Commande::Supprimer)
            return Answer::Yes;
        else if (row >= defauts.size())
            bip_erreur();
        else if (MAIN_AfficheMessage(boiteSuppression, Message::SupprimerUne) == Commande::Valider)
            defauts.erase(defauts.begin() + row);
        return Answer::YesRedisplay;
    });
}

// The question of an answer and the nature of a sum of events are both in the first operand.
void FicheConstante::declareSources()
{
    const auto source = [this] { return fiche.CT_Constante1.code().text(); };
    deriveText("question", source, [this](FieldCall& call) {
        const Answer answer = checkCodeParmi(call, NatureCode::Question, questions());
        if (accepts(answer) && call.changed()) {
            fiche.CT_Constante1 = Operand::ofCode(call.value.text());
            fiche.CT_Operande3 = natureDeLaQuestion(call.value.text());
        }
        return answer;
    });
    deriveText("intituleQuestion", [source] { return intituleDe(questions(), source()); });

    deriveText("nature", source, [this](FieldCall& call) {
        const Answer answer = checkCodeParmi(call, NatureCode::NatureEvenement, natures());
        if (accepts(answer) && call.changed())
            fiche.CT_Constante1 = Operand::ofCode(call.value.text());
        return answer;
    });
    deriveText("intituleNature", [source] { return intituleDe(natures(), source()); });
}

} // namespace ravo
