// The record screen of a model. Its lines and groups are edited in memory, then written with the
// record and carried over to its employees in one transaction.
#include "core/runtime/standard_messages.h"
#include "features/parameters/models/models.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/payroll/parameters/model_groups.h"
#include "core/runtime/interaction.h"
#include "core/runtime/system_record.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/parameters/constants/groups/constant_groups.h"
#include "features/parameters/items/items.h"
#include "features/parameters/models/model_line.h"
#include "toolkit/common/payslip_form_fields.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {
namespace {

enum Liste { Lignes = 1, Groupes = 2 };
enum Champ {
    ListeLignes = 15,
    Modifiable = 16,
    ListeGroupes = 24,
};
enum CommandeModele {
    AjouterGroupes = 201,
    RetirerGroupes,
    AjouterRubriques,
    ModifierLigne,
    RetirerRubriques
};
enum Message { DernierGroupe = 893 };
constexpr int groupeLigne = 103;
constexpr int groupeModele = 200;
constexpr int groupeGroupe = 203;
constexpr int bulletinParDefaut = 11;
constexpr int traitementEcriture = 2001;

// What the cumuls of an employee of this model start with is also that of its copy.
bool copieDefauts(int source, int copie)
{
    const auto defauts = openFile<F_CSTBMOD>();
    std::vector<F_CSTBMOD> copies;
    for (const F_CSTBMOD& defaut : records(defauts, 1)) {
        if (defaut.CBM_CodeBMod == source)
            copies.push_back(defaut);
    }
    return std::ranges::all_of(copies, [&](const F_CSTBMOD& defaut) {
        *defauts = defaut;
        defauts->NoEnreg = {};
        defauts->CBM_CodeBMod = copie;
        return written(SCREER(defauts));
    });
}

class FicheModele : public Fiche<F_BMOD> {
public:
    int codeEcrit = 0;

    FicheModele(const OptionsFiche& options, Reservation reservation, int code = 0)
        : Fiche(options), reservation_(std::move(reservation)), preset_(code)
    {
        onField(fiche.BM_Code, [this](FieldCall& call) {
            return call.validating() && call.value.integer() <= 0
                       ? Answer::No
                       : FSS_G_SaisieDuCodeEnReseau(call, fiche.ZR_BM_FlagInfosGenerales);
        });
        onField(fiche.BM_HoraireStandard, [this](FieldCall& call) {
            if (call.displaying())
                horaire_ = intituleConstante(fiche.BM_HoraireStandard);
            const Answer answer = CST_ControleCodeConstante(call, CST_CodeHorsEdition);
            return call.validating() && accepts(answer) && call.changed() ? Answer::YesRedisplay
                                                                          : answer;
        });
        declareFormeDesBulletins(*this, fiche.BM_ChoixTypeBulletin, fiche.BM_CodeBulletinPerso);
        declareFormeDesBulletins(*this, fiche.BM_ChoixTypeBulletinPDF,
                                 fiche.BM_CodeBulletinPersoPDF);
        bind(groupeModele, 1, horaire_);
        bindLists();
        visibleIf(Modifiable, [this] { return FIN_STD_FicheModifiable(); });
        declare(ListeLignes, {AjouterRubriques, ModifierLigne, RetirerRubriques});
        declare(ListeGroupes, {AjouterGroupes, 0, RetirerGroupes});
        FIN_STD_DeclareCommande(AjouterRubriques, [this] { return addItems(); });
        FIN_STD_DeclareCommande(ModifierLigne, [this] { return editLine(); });
        FIN_STD_DeclareCommande(RetirerRubriques, [this] { return removeItems(); });
        FIN_STD_DeclareCommande(AjouterGroupes, [this] { return addGroups(); });
        FIN_STD_DeclareCommande(RetirerGroupes, [this] { return removeGroups(); });

        beforeSaving(
            [this](CommandCall&) { return fiche.BM_Code == 0 ? Check::Confirm : Check::GoOn; });
        FIN_STD_FixeProcsEnregistrement([this] { return prepareWrite(); },
                                        [this] { writing_.reset(); });
        whileSaving([this] { return writeDependents(); });
    }

    void init() override
    {
        Fiche::init();
        MemoryRows::declare(*this, Lignes, lignes_,
                            [this](const LigneModele& ligne) { ligne_.show(ligne); });
        MemoryRows::declare(*this, Groupes, groupes_,
                            [this](const F_GROUPE& groupe) { groupe_ = groupe; });
    }

private:
    // A copy starts from the lines and groups of its source, under a counter of its own.
    void newRecord() override
    {
        source_ = copying() ? std::optional(*fichier) : std::nullopt;
        fiche.BM_Code = std::exchange(preset_, 0);
        fiche.BM_CompteurNumero = 0;
        fiche.BM_ChoixTypeBulletin = bulletinParDefaut;
        if (!source_)
            fiche.BM_HoraireStandard = horaireDUnNouveauModele();
    }

    void recordLoaded() override
    {
        const F_BMOD* origine = !creating() ? &fiche : source_ ? &*source_ : nullptr;
        modele_.LireFichier(origine ? int(origine->BM_CompteurNumero) : 0);
        lignes_ = lignesDuModele(modele_);
        groupes_ = origine ? groupesDuModele(origine->BM_Code) : groupesParDefaut();
        enregistrees_ = rubriquesDuModele(modele_);
        modified_ = false;
        setSubtitle(fiche.BM_Intitule);
    }

    bool otherChanges() override { return modified_; }

    void beforeWrite() override { fiche.BM_DateModification = DonneDateDeTravail(); }

    bool prepareWrite()
    {
        if (creating())
            return true;
        if (!confirmeLeRetrait({fiche.BM_Code}, changement().retirees) ||
            !confirmeLesBases(rubriquesDuModele(modele_), changement().ajoutees))
            return false;
        aRecalculer_ = confirmeLeRecalcul();
        writing_ = ReserveTraitementListe(traitementEcriture);
        return bool(*writing_);
    }

    ChangementModele changement() const
    {
        ChangementModele changement;
        const std::set<int> presentes = rubriquesDuModele(modele_);
        std::ranges::set_difference(presentes, enregistrees_,
                                    std::inserter(changement.ajoutees, changement.ajoutees.end()));
        std::ranges::set_difference(enregistrees_, presentes,
                                    std::inserter(changement.retirees, changement.retirees.end()));
        return changement;
    }

    bool writeDependents()
    {
        modele_.markAllModified();
        if (!modele_.EcrireFichier(BMOD_DonneCompteurNumero(*fichier)) ||
            !writeGroupesDuModele(fiche.BM_Code, groupes_) ||
            (creating() && source_ && !copieDefauts(source_->BM_Code, fiche.BM_Code)))
            return false;
        if (!creating() &&
            !BMOD_PropageModeleAuxSalaries(fiche.BM_Code, changement(), aRecalculer_))
            return false;
        codeEcrit = fiche.BM_Code;
        return true;
    }

    // --- The two lists

    void bindLists()
    {
        ligne_.bindIn(*this, groupeLigne);
        bind(groupeGroupe, 1, groupe_.GRP_Code);
        bind(groupeGroupe, 2, groupe_.GRP_Intitule);
    }

    // In a list, Insert, Return and Delete stand for its three buttons.
    void declare(Champ champ, std::array<int, 3> commandes)
    {
        onField(champ, [=, this](FieldCall& call) {
            const int rank = call.command - Commande::Creer;
            if (call.validating() && rank >= 0 && rank < std::ssize(commandes) &&
                commandes[rank] != 0 &&
                (FIN_STD_FicheModifiable() || commandes[rank] == ModifierLigne))
                FIN_STD_EnvoieCommande(ecran(), {Command::Screen, commandes[rank]});
            return call.displaying() ? Answer::Refill : Answer::Yes;
        });
    }

    TList2* control(Liste liste) const
    {
        return dynamic_cast<TList2*>(static_cast<TMyMDIChild&>(ecran()).ChampListe(liste));
    }

    // From 0, the last first; none while the list's tab is not shown.
    std::vector<std::size_t> selected(Liste liste) const
    {
        std::vector<std::size_t> rows;
        if (const TList2* list = control(liste)) {
            for (const RowPosition position : list->selectedPositions())
                rows.push_back(position - 1);
        }
        std::ranges::sort(rows, std::greater());
        return rows;
    }

    ScreenAnswer changed()
    {
        modified_ = true;
        return ScreenAnswer::Redisplay;
    }

    // --- Lines

    template <typename Line, typename Part>
    bool addLine(int rubrique, Part Line::*part)
    {
        Line* ligne = BMOD_X_Free_rub_Mod<Line>(modele_, rubrique);
        if (ligne)
            (ligne->*part).ModeActive = 1;
        return ligne && BMOD_X_Ecr_rub_Mod(modele_, *ligne);
    }

    ScreenAnswer addItems()
    {
        EnsembleMarques choisies;
        const std::set<int> presentes = rubriquesDuModele(modele_);
        const auto absente = [&](const F_RUB& rubrique) {
            return rubrique.RU_activite && !presentes.contains(rubrique.RU_Rubrique);
        };
        if (!ChoisitChamp({.filtre = absente, .marques = &choisies}))
            return ScreenAnswer::Stay;

        int refus = 0;
        const auto rubrique = openFile<F_RUB>();
        for (PositionMarque at = 0; SELECT_LitSuivant(at, rubrique, &choisies);) {
            const bool cotisation = rubrique->RU_type == RubriqueCotisation;
            if (absente(*rubrique) &&
                !(cotisation ? addLine(rubrique->RU_Rubrique, &F_COTMOD::CM_Rubrique_)
                             : addLine(rubrique->RU_Rubrique, &F_BNSMOD::RM_Rubrique_)))
                refus = cotisation ? MessageStandard::ModeleSansPlaceDeCotisation
                                   : MessageStandard::ModeleSansPlace;
        }
        if (refus != 0)
            MAIN_AfficheMessage(Boite::Information, refus);
        lignes_ = lignesDuModele(modele_);
        return changed();
    }

    ScreenAnswer editLine()
    {
        std::vector<std::size_t> rows = selected(Lignes);
        if (rows.empty())
            return ScreenAnswer::Stay;
        const std::function store = [this](const LigneModele& ligne) {
            ligne.storeIn(modele_);
            modified_ = true;
        };
        editLignes(lignes_, rows.back(), FIN_STD_FicheModifiable() ? store : nullptr);
        control(Lignes)->selectPosition(RowPosition(rows.back() + 1));
        return ScreenAnswer::Redisplay;
    }

    ScreenAnswer removeItems()
    {
        const std::vector<std::size_t> rows = selected(Lignes);
        for (const std::size_t row : rows) {
            const int rubrique = lignes_[row].rubrique().RU_Rubrique;
            modele_.remove<F_BNSMOD>(rubrique);
            modele_.remove<F_COTMOD>(rubrique);
            lignes_.erase(lignes_.begin() + row);
        }
        return rows.empty() ? ScreenAnswer::Stay : changed();
    }

    // --- Groups

    ScreenAnswer addGroups()
    {
        EnsembleMarques lies, choisis;
        for (const F_GROUPE& groupe : groupes_)
            lies.add(groupe.NoEnreg);
        QString code;
        if (!ChoisitElementParametre(code, {.exclus = &lies, .selection = &choisis}))
            return ScreenAnswer::Stay;
        const auto groupe = openFile<F_GROUPE>();
        for (PositionMarque at = 0; SELECT_LitSuivant(at, groupe, &choisis);) {
            if (!lies.contains(at))
                groupes_.push_back(*groupe);
        }
        std::ranges::sort(groupes_, {}, [](const F_GROUPE& each) { return each.GRP_Code.text(); });
        return changed();
    }

    // At least one group stays.
    ScreenAnswer removeGroups()
    {
        const std::vector<std::size_t> rows = selected(Groupes);
        if (rows.empty() || rows.size() >= groupes_.size()) {
            bip_erreur();
            if (!rows.empty())
                MAIN_AfficheMessage(Boite::Information, DernierGroupe);
            return ScreenAnswer::Stay;
        }
        if (MAIN_AfficheMessage(Boite::Confirmation, rows.size() == 1
                                                         ? MessageStandard::RetirerLaLigne
                                                         : MessageStandard::RetirerLesLignes) !=
            Reponse::Oui)
            return ScreenAnswer::Stay;
        for (const std::size_t row : rows)
            groupes_.erase(groupes_.begin() + row);
        return changed();
    }

    Reservation reservation_;
    std::optional<Reservation> writing_;
    int preset_;
    std::optional<F_BMOD> source_;
    QString horaire_;

    Class_BulletinModele modele_;
    std::vector<LigneModele> lignes_;
    std::vector<F_GROUPE> groupes_;
    std::set<int> enregistrees_;
    bool modified_ = false;
    bool aRecalculer_ = false;

    // The rows being shown.
    LigneAffichee ligne_;
    F_GROUPE groupe_;
};

} // namespace

bool confirmeLeRetrait(const std::set<int>& modeles, const std::set<int>& rubriques)
{
    constexpr int boxDefaultingToNo = 4951;
    const QStringList valeurs = valeursSaisies(modeles, rubriques);
    return valeurs.isEmpty() || MAIN_AfficheBoite(boxDefaultingToNo, programText(u"MODSAI"),
                                                  listeAbregee(valeurs)) == Reponse::Oui;
}

bool confirmeLeRecalcul()
{
    return !anyRecord<F_SAL>([](const F_SAL& salarie) { return isCalculated(salarie); }) ||
           MAIN_AfficheMessage(Boite::Recalcul, MessageStandard::RecalculerLesSalaries) ==
               Reponse::Oui;
}

bool confirmeLesBases(const std::set<int>& rubriques, const std::set<int>& ajoutees)
{
    std::vector<F_RUB> cotisations;
    for (const F_RUB& rubrique : records(openFile<F_RUB>(), 1)) {
        if (rubrique.RU_activite && rubrique.RU_type == RubriqueCotisation &&
            rubriques.contains(rubrique.RU_Rubrique))
            cotisations.push_back(rubrique);
    }
    QStringList doubles;
    for (const F_RUB& ajoutee : cotisations) {
        for (const F_RUB& autre : cotisations) {
            const bool seen =
                ajoutees.contains(autre.RU_Rubrique) && autre.RU_Rubrique <= ajoutee.RU_Rubrique;
            if (!ajoutees.contains(ajoutee.RU_Rubrique) || seen)
                continue;
            F_RUB allegee = ajoutee;
            if (const QStringList bases = retireLesBases(allegee, autre); !bases.isEmpty())
                doubles << QString("%1, %2 : %3")
                               .arg(autre.RU_Rubrique.get())
                               .arg(ajoutee.RU_Rubrique.get())
                               .arg(bases.join(", "));
        }
    }
    return doubles.isEmpty() ||
           MAIN_AfficheBoite(Boite::Question, programText(u"MODBAS").arg(doubles.join(" ; "))) ==
               Reponse::Oui;
}

void BMOD_G_GereBulletinModele(const OptionsFiche& options)
{
    if (Reservation reservation = ReserveSocieteExclusive())
        OuvreEcran(EcranModele, std::make_shared<FicheModele>(options, std::move(reservation)),
                   {.workspace = true});
}

void BMOD_G_CreeBulletinModele(int& code)
{
    Reservation reservation = ReserveSocieteExclusive();
    if (!reservation)
        return;
    const auto contexte = std::make_shared<FicheModele>(OptionsFiche{.mode = ModeFiche::Creation},
                                                        std::move(reservation), code);
    OuvreEcran(EcranModele, contexte);
    if (contexte->hasWritten())
        code = contexte->codeEcrit;
}

} // namespace ravo
