#include "features/parameters/questions/questions.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/questions/given_choices.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/parameters/constants/groups/constant_groups.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int groupeChoix = 202;
constexpr int EcranChoix = 1070;
constexpr int groupe = 203;
constexpr int listeChoix = 5;
constexpr int choiceCount = 300;
constexpr int traitementEcriture = 2001;
constexpr int messageConstanteRefusee = 894;
constexpr int messageNumeroDeChoix = 5210;
constexpr int messageChoixDonne = 5213;
constexpr int droitDesQuestions = 37900;
enum Champ {
    BoutonsDesChoix = 4,
    Defaut = 22,
};

std::optional<F_RUB> readRubrique(int code)
{
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(rubriques, code);
    return found(SCHERCHER(rubriques, 2)) ? std::optional(*rubriques) : std::nullopt;
}

bool offers(const F_RUB& rubrique, Element element)
{
    if (element == Element::Assiette ||
        (rubrique.RU_type != RubriqueCotisation && element > Element::MontantSalarial))
        return false;
    const bool factor = element <= Element::TauxSalarial || element == Element::TauxPatronal;
    return !factor || formulaUses(rubrique.RU_Formule, element);
}

Element defaultElement(const F_RUB& rubrique, Element current)
{
    if (current <= Element::TauxSalarial && offers(rubrique, current))
        return current;
    for (const Element element : {Element::Nombre, Element::Base, Element::TauxSalarial}) {
        if (offers(rubrique, element))
            return element;
    }
    return Element::MontantSalarial;
}

OptionsFiche byCode(OptionsFiche options)
{
    options.searchIndex = 2;
    return options;
}

using TableDesChoix = std::array<ShortString<80>, choiceCount>;

// One choice in a form of its own, where it may take another number. None stands for a new one.
void enterChoix(TableDesChoix& choix, std::optional<int> ancien)
{
    const auto isFree = [&](qint64 n) { return n > 0 && n < choiceCount && choix[n].isEmpty(); };
    int numero = ancien.value_or(1);
    while (!ancien && !isFree(numero)) {
        if (++numero == choiceCount)
            return bip_erreur();
    }
    ShortString<80> texte = choix[numero];

    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bind("numero", numero);
    contexte->bind("texte", texte);
    contexte->onValidate(FieldKey::value(numero), [&](FieldCall& call) {
        if (call.value.integer() == ancien || isFree(call.value.integer()))
            return Answer::Yes;
        MAIN_AfficheMessage(Boite::Information, messageNumeroDeChoix);
        return Answer::No;
    });
    if (OuvreEcran(EcranChoix, contexte, {.alwaysModal = true}) != Commande::Valider)
        return;
    choix[ancien.value_or(numero)].clear();
    choix[numero] = texte;
}

class FicheQuestion : public FicheCodee<F_QUESTION> {
public:
    explicit FicheQuestion(const OptionsFiche& options, const QString& code = {})
        : FicheCodee(
              byCode(options), [](F_QUESTION& fiche) { return ValueRef(fiche.QUEST_Code); }, code)
    {
        markStubsIn(fiche.ZR_QUEST_FlagInfosGenerales);
        declareKinds();
        declareLinks();
        declareGroup();
        declareChoices();
        reserveForWriting([] { return ReserveTraitementListe(traitementEcriture); });
        whileSaving([this] { return writeChoices(); });
    }

private:
    void newRecord() override
    {
        FicheCodee::newRecord();
        fiche.QUEST_TypeDeLaQuestion = TypeReponse::Valeur;
        fiche.QUEST_EnActivite = 1;
    }

    void recordLoaded() override
    {
        setSubtitle(fiche.QUEST_Code);
        choix_ = {};
        for (const auto& [numero, texte] :
             choixDeLaQuestion(creating() ? QString() : fiche.QUEST_Code.text())) {
            if (numero >= 0 && numero < choiceCount)
                choix_[numero] = texte;
        }
        choixLus_ = choix_;
    }

    void showRecord() override
    {
        rubrique_ = fiche.QUEST_Entite.text().toInt();
        constante_ = rubrique_ != 0 || fiche.QUEST_Entite.isBlank()
                         ? Operand()
                         : Operand::ofCode(fiche.QUEST_Entite.text(), Operand::Entered);
    }

    bool otherChanges() override { return choix_ != choixLus_; }

    bool is(int type) const { return fiche.QUEST_TypeDeLaQuestion == type; }
    bool hasChoices() const
    {
        return std::ranges::any_of(choix_, [](const auto& texte) { return !texte.isEmpty(); });
    }

    // --- Nature, type and default

    void declareKinds()
    {
        onField(fiche.QUEST_NatureDeLaQuestion,
                {.display =
                     [this](FieldCall& call) {
                         constexpr int assistant = NatureQuestion::Assistant;
                         (fiche.QUEST_NatureDeLaQuestion == assistant ? AjouteCodes : RetireCodes)(
                             call.field, 1U << assistant);
                         return creating() ? Answer::Yes : Answer::Disabled;
                     },
                 .validate = [this](FieldCall& call) { return takeNature(call); }});
        onField(fiche.QUEST_TypeDeLaQuestion,
                {.display = [this](FieldCall& call) { return typeState(call); },
                 .validate =
                     [this](FieldCall& call) {
                         if (call.changed())
                             unlink();
                         return Answer::YesRedisplay;
                     }});
        // Three fields show the one default, each for its type of answer.
        for (const int variante : {1, 2, 3})
            bind(groupe, variante,
                 variante == 3 ? ValueRef(fiche.QUEST_ValeurParDefaut) : ValueRef(defaut_));
        onField(Defaut, [this](FieldCall& call) {
            if (!is(call.field.CodeChamp - 1))
                return call.displaying() ? Answer::Hidden : Answer::Yes;
            if (call.validating())
                fiche.QUEST_ValeurParDefaut = call.value.number();
            else if (!is(TypeReponse::Valeur))
                call.value.setNumber(fiche.QUEST_ValeurParDefaut);
            return Answer::Yes;
        });
        visibleIf(fiche.QUEST_FlagMonetaire, [this] { return is(TypeReponse::Valeur); });
    }

    Answer takeNature(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        if (call.value.integer() == NatureQuestion::Bulletin && is(TypeReponse::Texte))
            fiche.QUEST_TypeDeLaQuestion = TypeReponse::Choix;
        fiche.QUEST_Groupe.clear();
        unlink();
        return Answer::YesRedisplay;
    }

    Answer typeState(FieldCall& call) const
    {
        constexpr unsigned texte = 1U << TypeReponse::Texte;
        // These two come with a plan, and are never given here.
        for (const int type : {TypeReponse::Rubrique, TypeReponse::Constante})
            (is(type) ? AjouteCodes : RetireCodes)(call.field, 1U << type);
        (fiche.QUEST_NatureDeLaQuestion == NatureQuestion::Bulletin ? RetireCodes : AjouteCodes)(
            call.field, texte);
        return creating() && !(is(TypeReponse::Choix) && hasChoices()) ? Answer::Yes
                                                                       : Answer::Disabled;
    }

    // --- The item or the constant that the answer feeds

    void unlink()
    {
        fiche.QUEST_Entite.clear();
        fiche.QUEST_ELEM = 0;
        rubrique_ = 0;
        constante_ = {};
    }

    bool mayLink() const
    {
        return fiche.QUEST_NatureDeLaQuestion != NatureQuestion::Salarie && !is(TypeReponse::Texte);
    }

    void declareLinks()
    {
        bind("constante", constante_);
        bind("rubrique", rubrique_);
        bind("titreRubrique", titreRubrique_);
        bind("titreConstante", titreConstante_);
        const auto state = [](bool free) { return free ? Answer::Yes : Answer::Disabled; };
        onField(FieldKey::value(rubrique_),
                {.display =
                     [=, this](FieldCall&) {
                         titreRubrique_ = readRubrique(rubrique_).value_or(F_RUB()).RU_Intitule;
                         return state(mayLink() && !constante_.isCode());
                     },
                 .validate = [this](FieldCall& call) { return takeItem(call); }});
        onField(constante_, {.display =
                                 [=, this](FieldCall&) {
                                     titreConstante_ = intituleConstante(constante_);
                                     return state(mayLink() && rubrique_ == 0);
                                 },
                             .validate = [this](FieldCall& call) { return takeConstant(call); }});
        onField(fiche.QUEST_ELEM, FieldEvents{.display = [=, this](FieldCall& call) {
                    const std::optional<F_RUB> rubrique = readRubrique(rubrique_);
                    for (int element = 0; rubrique && element <= int(Element::BaseCotisation);
                         ++element)
                        (offers(*rubrique, Element(element)) ? AjouteCodes : RetireCodes)(
                            call.field, 1U << element);
                    return rubrique ? Answer::Yes : Answer::Hidden;
                }});
    }

    Answer takeItem(FieldCall& call)
    {
        if (!call.zoom() && !call.changed())
            return Answer::Yes;
        if (!accepts(controlCode(call, NatureCode::Rubrique)))
            return Answer::No;
        const auto current = Element(fiche.QUEST_ELEM);
        unlink();
        if (const std::optional<F_RUB> rubrique = readRubrique(int(call.value.integer()))) {
            fiche.QUEST_Entite = QString::number(rubrique->RU_Rubrique);
            fiche.QUEST_ELEM = Byte(defaultElement(*rubrique, current));
        }
        return Answer::YesRedisplay;
    }

    // The company's answers go to a value, the others to a cumul of the employee.
    Answer takeConstant(FieldCall& call)
    {
        if (!call.zoom() && !call.changed())
            return Answer::Yes;
        const int type = fiche.QUEST_NatureDeLaQuestion == NatureQuestion::Societe ? ConstanteValeur
                                                                                   : ConstanteCumul;
        if (!accepts(CST_ControleCodeConstante(
                call, [=](const F_CST& each) { return each.CT_TypeCst == type; })))
            return Answer::No;
        Operand& valeur = *call.value.operand();
        const auto constantes = openFile<F_CST>();
        constantes->CT_Code = valeur.code();
        if (valeur.isCode() &&
            !(found(SCHERCHER(constantes, 1)) && constantes->CT_TypeCst == type)) {
            MAIN_AfficheMessage(Boite::Information, messageConstanteRefusee);
            return Answer::No;
        }
        unlink();
        if (valeur.isCode())
            fiche.QUEST_Entite = valeur.code().text().trimmed();
        else
            valeur = {};
        return Answer::YesRedisplay;
    }

    // --- Group

    static std::optional<QString> titreDuGroupe(const QString& code)
    {
        const auto groupes = openFile<F_GROUPE>();
        PrepareCleGroupe(groupes, code);
        return found(SCHERCHER(groupes, 1)) ? std::optional(groupes->GRP_Intitule.text())
                                            : std::nullopt;
    }

    void declareGroup()
    {
        bind("titreGroupe", titreGroupe_);
        onField(fiche.QUEST_Groupe,
                {.display =
                     [this](FieldCall&) {
                         titreGroupe_ = titreDuGroupe(fiche.QUEST_Groupe).value_or("");
                         return fiche.QUEST_NatureDeLaQuestion == NatureQuestion::Bulletin
                                    ? Answer::Yes
                                    : Answer::Disabled;
                     },
                 .validate =
                     [](FieldCall& call) {
                         QString code = call.value.text();
                         const bool known = !call.zoom() && (code.isEmpty() || titreDuGroupe(code));
                         if (!known && !ChoisitElementParametre(code))
                             return Answer::No;
                         call.value.setText(code);
                         return Answer::YesRedisplay;
                     }});
    }

    // --- Choices

    void declareChoices()
    {
        MemoryRows::declare(
            *this, listeChoix, [] { return choiceCount; }, [this](int row) { numeroChoix_ = row; });
        bindGroup(groupeChoix, [this](int numero) {
            return numero == 1 ? ValueRef(numeroChoix_) : ValueRef(choix_[numeroChoix_]);
        });
        onField(listeChoix,
                {.display =
                     [this](FieldCall&) {
                         return is(TypeReponse::Choix) ? Answer::Yes : Answer::Hidden;
                     },
                 .validate = [this](FieldCall& call) { return commandeDesChoix(call.command); }});
        visibleIf(BoutonsDesChoix, [this] { return is(TypeReponse::Choix); });
    }

    // The table is written with the question, whichever way it was filled.
    Answer commandeDesChoix(int commande)
    {
        if (!is(TypeReponse::Choix) || !FIN_STD_FicheModifiable())
            return Answer::Yes;
        if (commande == Commande::Creer)
            enterChoix(choix_, std::nullopt);
        else if (commande == Commande::Modifier)
            enterChoix(choix_, numeroChoix_);
        else if (commande == Commande::Supprimer)
            choix_[numeroChoix_].clear();
        else
            return Answer::Yes;
        keepsGivenChoices();
        return Answer::YesRedisplay;
    }

    // The user is told whose answers a choice is that keeps its number. False for any.
    bool keepsGivenChoices()
    {
        if (choix_ == choixLus_)
            return true;
        std::vector<F_CHOIX> apres = recordsOfTable(choix_);
        const ChoixGardes gardes =
            gardeChoixDonnes(openFile<F_REPONSE>(), recordsOfTable(choixLus_), apres);
        if (gardes.choix.empty())
            return true;
        choix_ = {};
        for (const F_CHOIX& each : apres) {
            if (each.CHOIX_IndiceChoix < choiceCount)
                choix_[each.CHOIX_IndiceChoix] = each.CHOIX_IntituleReponse;
        }
        MAIN_AfficheMessage(Boite::Information, messageChoixDonne, nomsDe(gardes.matricules));
        return false;
    }

    std::vector<F_CHOIX> recordsOfTable(const TableDesChoix& table) const
    {
        std::vector<F_CHOIX> choix;
        for (int numero = 0; numero < choiceCount; ++numero) {
            if (table[numero].isEmpty())
                continue;
            F_CHOIX& each = choix.emplace_back();
            each.QUEST_CODE = fiche.QUEST_Code;
            each.CHOIX_IndiceChoix = numero;
            each.CHOIX_IntituleReponse = table[numero];
        }
        return choix;
    }

    static QString nomsDe(const QStringList& matricules)
    {
        const NiveauxVisibles visibles(droitDesQuestions);
        const auto salaries = openFile<F_SAL>();
        QStringList noms;
        int caches = 0;
        for (const QString& matricule : matricules) {
            if (matricule.trimmed().isEmpty())
                noms << programText(u"CHXSOC");
            else if (!found(ChercheSalarie(salaries, matricule)) ||
                     !visibles.contient(salaries->SA_Confidentialite))
                ++caches;
            else
                noms << nomComplet(*salaries);
        }
        if (caches != 0)
            noms << accordeEnNombre(programText(u"CHXCAC").arg(caches));
        return listeAbregee(noms, ", ");
    }

    // A colleague may have noted an answer since.
    bool complete() override { return keepsGivenChoices(); }

    // Choices numbered outside the table stay as they are.
    bool writeChoices()
    {
        const auto choix = openFile<F_CHOIX>();
        for (int numero = 0; numero < choiceCount; ++numero) {
            if (choix_[numero] == choixLus_[numero])
                continue;
            PrepareCleChoix(choix, fiche.QUEST_Code, numero);
            const bool exists = found(SCHERCHER(choix, 1));
            if (!exists)
                PrepareCleChoix(choix, fiche.QUEST_Code, numero);
            choix->CHOIX_IntituleReponse = choix_[numero];
            const bool removed = choix_[numero].isEmpty();
            if ((exists || !removed) && !ravo::written(removed  ? SDETRUIRE(choix)
                                                       : exists ? SMODIFIER(choix)
                                                                : SCREER(choix)))
                return false;
        }
        return true;
    }

    TableDesChoix choix_;
    TableDesChoix choixLus_;
    int numeroChoix_ = 0;
    int defaut_ = 0;
    int rubrique_ = 0;
    Operand constante_;
    QString titreRubrique_;
    QString titreConstante_;
    QString titreGroupe_;
};

} // namespace

std::map<int, QString> choixDeLaQuestion(const QString& code)
{
    std::map<int, QString> textes;
    const auto choix = openFile<F_CHOIX>();
    PrepareCleChoix(choix, code, 0);
    for (const F_CHOIX& each : recordsOf(choix, 1, &F_CHOIX::QUEST_CODE))
        textes[each.CHOIX_IndiceChoix] = each.CHOIX_IntituleReponse;
    return textes;
}

bool QUEST_SupprimeChoix(const QString& code)
{
    const auto choix = openFile<F_CHOIX>();
    PrepareCleChoix(choix, code, 0);
    return deleteGroup(choix, 1, [&](const F_CHOIX& each) { return each.QUEST_CODE == code; });
}

void declareChoiceSample()
{
    declareScreenSample(EcranChoix, [] {
        TableDesChoix choix;
        enterChoix(choix, std::nullopt);
    });
}

void QUEST_G_GereQuestion(const OptionsFiche& options)
{
    openFiche<FicheQuestion>(EcranQuestion, options);
}

void QUEST_G_CreeQuestion(QString& code)
{
    const QString initial = std::exchange(code, {});
    manageFiche<FicheQuestion>(EcranQuestion, code, OptionsFiche{.mode = ModeFiche::Creation},
                               initial);
}

} // namespace ravo
