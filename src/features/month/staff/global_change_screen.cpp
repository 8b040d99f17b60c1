// The global modification of personnel records, and the one that only sends payslips back to their
// calculation. The field of item n is 221/(100 + n), and the label of its code 224/n.
#include "features/month/registration.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/fund_slots.h"
#include "core/payroll/periods/global_change.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "features/employees/provident/provident_screens.h"
#include "features/month/staff/staff_change_screen.h"
#include "toolkit/common/category_model.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/missed_sessions.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {

namespace {

using namespace Modification;

constexpr int ecranModification = 1158;
constexpr int ecranRemiseACalculer = 1178;
constexpr int boiteConfirmation = 1300;
constexpr int droitModification = 45600;
constexpr int droitRemiseACalculer = 49500;
constexpr int messageRemiseACalculer = 17;

constexpr int champValeur = 110;
constexpr int champChoix = 131;
constexpr int champSiBatiment = 139;
constexpr int champClassification = 140;

constexpr int groupeElements = 221;
constexpr int groupeLibelles = 224;
constexpr int premiereValeur = 100;
constexpr int commandeChoisirContrat = 5230;

constexpr int affectationPlanning = 6; // GT_TypeAffectation

constexpr int blocSalarie = 3;
constexpr int blocElement = 4;
constexpr int blocRemarque = 5;
constexpr int longestLine = 110;

// The items whose value is a code of another file.
struct CodeList {
    NatureCode nature;
    int type = 0;
};
const std::map<int, CodeList> codeLists = {
    {MotifDepart, {NatureCode::CodeTable, TypeTable::MotifDepart}},
    {Etablissement, {NatureCode::Etablissement}},
    {TypeEntree, {NatureCode::CodeTable, TypeTable::TypeEntree}},
    {Departement, {NatureCode::UniteOrganisation, 0}},
    {Service, {NatureCode::UniteOrganisation, 1}},
    {Unite, {NatureCode::UniteOrganisation, 2}},
    {Categorie, {NatureCode::UniteOrganisation, 3}},
    {NatureContrat, {NatureCode::CodeTable, TypeTable::NatureContrat}},
    {Planning, {NatureCode::TableEvenements, affectationPlanning}},
    {PaysDeNaissance, {NatureCode::CodeTable, TypeTable::Pays}},
    {Nationalite, {NatureCode::CodeTable, TypeTable::Nationalite}},
    {StatutProfessionnel, {NatureCode::CodeTable, TypeTable::StatutProfessionnel}},
    {Classification, {NatureCode::CodeTable, TypeTable::Classification}},
    {RegimeChomage, {NatureCode::CodeTable, TypeTable::RegimeChomage}},
    {Emploi, {NatureCode::CodeTable, TypeTable::EmploiInsee}},
};

// A combo of all the records of a small file, after a first row for none.
template <DictionaryRecord R>
struct RecordChoice {
    template <typename Label>
    explicit RecordChoice(Label label)
    {
        for (const R& record : records(openFile<R>(), 1)) {
            rows.push_back(record);
            labels << label(record);
        }
    }

    std::vector<R> rows{R()};
    QStringList labels{programText(u"MODRIE")};
};

QStringList remarksOn(const SalarieModifie& result)
{
    if (result.issue == SalarieModifie::Verrouille)
        return {LibelleCodeC(libelleTenuAilleurs)};
    if (result.issue == SalarieModifie::BulletinEdite)
        return {programText(u"MODBUL")};
    if (result.issue == SalarieModifie::BulletinPlein)
        return {programText(u"MODPLE")};
    QStringList remarks;
    for (const auto& [items, sentence] : {std::pair(result.indemnitesRetirees, u"SAI103"),
                                          {result.saisiesPerdues, u"SAI106"},
                                          {result.rubriquesRetirees, u"MODRET"}}) {
        if (!items.isEmpty())
            remarks << programText(sentence).arg(items.join(", "));
    }
    if (!result.departIndemnise.isEmpty())
        remarks << result.departIndemnise;
    if (result.departDejaPaye)
        remarks << programText(result.complementaire ? u"MODCOM" : u"MODDEP");
    if (result.editeAilleurs)
        remarks << programText(u"MODSIT");
    return remarks << result.ancienPlanning;
}

class EcranModification : public EcranDeChangement {
public:
    explicit EcranModification(bool etatsSeuls)
        : EcranDeChangement(etatsSeuls ? 3 : 2), etatsSeuls_(etatsSeuls)
    {
        choixVide = true;
        const F_PAI& pai = parametresPaie();
        historiquePermis_ =
            !etatsSeuls && !(pai.PP_HistoriquesAuto.isEmpty() && pai.PP_HistoriquesNon.test(0));
        demande_.reviserEtatDePaie = !etatsSeuls;
        if (const auto etablissements = openFile<F_ETA>(); hasRecord(SPREMIERE(etablissements, 1)))
            demande_.valeurs.FP_Etab_.Code = etablissements->ET_Code;

        // Whoever has left is changed only when the user ticks him.
        setFiltre([this](const F_SAL& candidat, bool unSeul) {
            return unSeul || pickedByHand_ || candidat.SA_Etat_Paie != EtatPaie::Parti;
        });

        bindGroup(groupeElements, [this](int n) { return field(n); });
        bindGroup(groupeLibelles, [this](int element) { return labelOf(element); });
        onValidate(champChoix, [this](FieldCall& call) {
            if (call.field.Valeur == DebutContrat && call.changed())
                call.value.setBit(FinContrat, call.value.testBit(DebutContrat));
            return Answer::YesRedisplay;
        });
        visibleIf(champSiBatiment, [] { return parametresPaie().PP_DossierBTP != 0; });
        onField(champClassification,
                {.display =
                     [this](FieldCall&) {
                         if (!parametresPaie().PP_DossierBTP)
                             return Answer::Hidden;
                         return demande_.choix.test(Classification) ? Answer::Yes
                                                                    : Answer::Disabled;
                     },
                 .validate = [this](FieldCall& call) { return checkValue(call); }});
        onField(champValeur, {.display = [this](FieldCall& call) { return showValue(call); },
                              .validate = [this](FieldCall& call) { return checkValue(call); }});
        declareContract();
        confirme = [this] { return confirmed(); };
        // Each company of a group is in its own month.
        FIN_STD_DeclareTestCommande(Commande::Lancer, [this](CommandCall& call) {
            return !EstModeTraitementLot() || acceptDate(changeLaPaie()) ? Check::GoOn
                                                                         : call.stay();
        });
    }

private:
    static bool isAttachment(int element)
    {
        return element >= PremierRattachement && element <= DernierRattachement;
    }

    ValueRef field(int number)
    {
        const int element = number - premiereValeur;
        if (isAttachment(element))
            return rattachementsChoisis_[element - PremierRattachement];
        if (element >= 0)
            return demande_.valeur(element);
        const std::map<int, ValueRef> fields = {{1, demande_.choix},
                                                {2, demande_.recalculerEdites},
                                                {4, demande_.recalculerAnciennete},
                                                {5, demande_.cloreLesAutresDates},
                                                {7, ligne_.ancien},
                                                {8, ligne_.nouveau},
                                                {27, marque_},
                                                {37, demande_.valeurs.FP_Convention},
                                                {43, demande_.action}};
        return fields.contains(number) ? fields.at(number) : ValueRef();
    }

    ValueRef labelOf(int element)
    {
        if (!codeLists.contains(element))
            return {};
        const auto [nature, type] = codeLists.at(element);
        const bool chosen = demande_.choix.test(element);
        return libelles_[element] =
                   chosen ? libelleCode(nature, demande_.valeur(element).text(), type) : QString();
    }

    Answer showValue(FieldCall& call)
    {
        const int element = call.field.CodeChamp - premiereValeur;
        if (isAttachment(element))
            FixeLignesCombo(call.field, rattachements_.labels);
        return demande_.choix.test(element) ? Answer::Yes : Answer::Disabled;
    }

    Answer checkValue(FieldCall& call)
    {
        const int element = call.field.CodeChamp - premiereValeur;
        if (codeLists.contains(element))
            return controlCode(call, codeLists.at(element).nature, codeLists.at(element).type);
        if (isAttachment(element))
            demande_.valeurs.FP_IdRattachementCaisse[element - PremierRattachement] =
                rattachements_.rows.at(call.value.integer()).IdRattachementCaisse;
        keepInOrder(call, DateEntree, DateSortie);
        keepInOrder(call, DebutContrat, FinContrat);
        return Answer::YesRedisplay;
    }

    // The date just typed wins over the other end of its period.
    void keepInOrder(const FieldCall& call, int start, int end)
    {
        const int element = call.field.CodeChamp - premiereValeur;
        const auto day = call.value.integer();
        if (element == start && day > demande_.valeur(end).integer())
            demande_.valeur(end).clear();
        else if (element == end && day != 0 && day < demande_.valeur(start).integer())
            demande_.valeur(start).clear();
    }

    void declareContract()
    {
        bind("contrat", titreDuContrat_);
        onField(demande_.action, {.display = [this](FieldCall&) {
                    SUNT_ActiveBouton(demande_.choix.test(Prevoyance), commandeChoisirContrat);
                    return demande_.choix.test(Prevoyance) ? Answer::Yes : Answer::Disabled;
                }});
        FIN_STD_DeclareCommande(commandeChoisirContrat, [this] {
            chooseContract(demande_.contrat);
            return ScreenAnswer::Redisplay;
        });
    }

    // To remove a contract its code is enough; to add it, its terms may be changed.
    void chooseContract(F_PREVOYANCESALARIE& contrat)
    {
        if (demande_.action != ActionPrevoyance::Supprimer)
            PREVOYANCE_SaisitContrat(contrat);
        else if (QString code = contrat.CP_Code; ChoisitHistoriquePrevoyance(code))
            takeOverContrat(readContratPrevoyance(code).value_or(F_PREVOYANCE()), contrat);
        const F_PREVOYANCE definition =
            readContratPrevoyance(contrat.CP_Code).value_or(F_PREVOYANCE());
        titreDuContrat_ = definition.CP_Code.text().trimmed() + "  " + definition.CP_Intitule;
    }

    bool confirmed()
    {
        if (demande_.choix.isEmpty()) {
            MAIN_AfficheBoite(Boite::Information, programText(u"MODVID"));
            return false;
        }
        const QString categorie = demande_.valeur(Categorie).text();
        demande_.modele = 0;
        if (demande_.choix.test(Categorie) && !categorie.trimmed().isEmpty()) {
            FileOwner apart;
            if (const auto modele = demandeModeleDeLaCategorie(apart, categorie))
                demande_.modele = modele->BM_Code;
        }
        retiensLesCodes();
        if (simulation_)
            return true;
        if (!EstModeTraitementLot() && !acceptDate(changeLaPaie()))
            return false;
        if (etatsSeuls_)
            MAIN_AfficheMessage(Boite::Fiche, messageRemiseACalculer);
        return etatsSeuls_ || MAIN_AfficheBoite(boiteConfirmation, emptied()) == Commande::Valider;
    }

    // What was ticked and left blank is taken away from everybody: a code that was refused, or that
    // nobody typed, must not do that unseen.
    QString emptied()
    {
        QStringList names;
        for (int element = 0; element < DecalculeCalcules; ++element) {
            const ValueRef value = demande_.valeur(element);
            const bool refused = element == Etablissement || element == Planning;
            const bool blank = value.isText() ? isBlank(value.text())
                                              : element == DateDepart && value.integer() == 0;
            if (demande_.choix.test(element) && !refused && blank)
                names << programText(textKey(u"MOD", element, 3));
        }
        return names.isEmpty() ? QString() : programText(u"MODBLA").arg(names.join(", "));
    }

    bool changeLaPaie() const
    {
        constexpr std::array sans{PaysDeNaissance, Nationalite, LienDeParente, College,
                                  Section,         ASupprimer,  DateDepart,    MotifDepart};
        for (int element = 0; element <= DecalculeEdites; ++element) {
            if (demande_.choix.test(element) && std::ranges::find(sans, element) == sans.end())
                return true;
        }
        return false;
    }

    // Answers whether anything changed for him.
    bool report(const SalarieModifie& result)
    {
        compteRendu.ligne({blocSalarie});
        for (const QString& remark : remarksOn(result)) {
            for (const QString& line : enLignes(remark, longestLine))
                compteRendu.ligne({blocRemarque}, line);
            retiens(remark);
        }
        bool changed = false;
        for (const SalarieModifie::Ligne& ligne : result.lignes) {
            ligne_ = ligne;
            marque_ = ligne.ancien == ligne.nouveau ? "X" : "";
            changed |= marque_.isEmpty();
            if (marque_.isEmpty() && ligne.element == DateDepart)
                partis_ << salarie->SA_Matricule.text();
            compteRendu.ligne({blocElement}, programText(textKey(u"MOD", ligne.element, 3)));
        }
        return changed;
    }

    // What the code of an item means in the open company; nothing for one that needs none.
    QString sensDuCode(int element)
    {
        if (codeLists.contains(element)) {
            const auto [nature, type] = codeLists.at(element);
            const QString code = demande_.valeur(element).text().trimmed();
            const QString titre = code.isEmpty() ? code : libelleCode(nature, code, type).trimmed();
            // Each has its own establishments.
            return element == Etablissement && !titre.isEmpty() ? code
                                                                : (code + ' ' + titre).trimmed();
        }
        if (element == BulletinModele) {
            const auto modeles = openFile<F_BMOD>();
            PrepareCleBulletinModele(*modeles, demande_.modele);
            return demande_.modele != 0 && found(SCHERCHER(modeles, 1))
                       ? modeles->BM_Intitule.text().trimmed()
                       : QString();
        }
        if (isAttachment(element)) {
            const auto rattachements = openFile<F_RATTACHEMENTCAISSE>();
            RattachementCaisse_PoseCleIdentifiant(*rattachements,
                                                  int(demande_.valeur(element).integer()));
            return found(SCHERCHER(rattachements, 2)) ? designationDuRattachement(*rattachements)
                                                      : QString();
        }
        return element == Prevoyance ? readContratPrevoyance(demande_.contrat.CP_Code)
                                           .value_or(F_PREVOYANCE())
                                           .CP_Intitule.text()
                                     : QString();
    }

    // The codes were chosen in a plan, and each company of the run may have given them to something
    // else.
    void retiensLesCodes()
    {
        sens_.clear();
        for (int element = 0; EstModeTraitementLot() && element < DecalculeCalcules; ++element) {
            if (const QString sens = sensDuCode(element);
                (demande_.choix.test(element) || element == BulletinModele) && !sens.isEmpty())
                sens_[element] = sens;
        }
    }

    QStringList codesDUnAutreSens()
    {
        QStringList autres;
        for (const auto& [element, sens] : sens_) {
            if (foldText(sensDuCode(element)) != foldText(sens))
                autres << programText(textKey(u"MOD", element, 3)) + ' ' + sens;
        }
        return autres;
    }

    void execute(CommandCall& call) override
    {
        if (const QStringList autres = codesDUnAutreSens(); !autres.isEmpty())
            return conclut({programText(u"MODAUT").arg(autres.join(", "))});
        bool done = false;
        int changed = 0;
        partis_.clear();
        sousProgression([&] {
            ModificationGlobale lot(*this, demande_, options());
            const auto step = [&] {
                const SalarieModifie result = lot.modify();
                changed += report(result);
                return result.issue != SalarieModifie::Echec;
            };
            done = walkUnasked(step) && lot.commit();
        });
        conclutChangement(call, done, changed);
        if (done && !simulation_)
            proposeDeRetirerDesSessions(partis_);
    }

    const bool etatsSeuls_;
    DemandeModification demande_;

    const RecordChoice<F_RATTACHEMENTCAISSE> rattachements_{designationDuRattachement};
    std::array<int, DernierRattachement - PremierRattachement + 1> rattachementsChoisis_{};
    QString titreDuContrat_;
    std::map<int, QString> libelles_;
    std::map<int, QString> sens_; // of the codes that several companies are given

    SalarieModifie::Ligne ligne_{};
    QString marque_;
    QStringList partis_;
};

} // namespace

void BAUG_G_LanceModification()
{
    LanceEcranEdition<EcranModification>(ecranModification, droitModification, false);
}

void BAUG_G_LanceRemiseACalculer()
{
    LanceEcranEdition<EcranModification>(ecranRemiseACalculer, droitRemiseACalculer, true);
}

} // namespace ravo
