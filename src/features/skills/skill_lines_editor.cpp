#include "features/skills/skill_lines_editor.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "features/skills/skill_codes.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int commandeAnnexe = 248;

void refuseEcriture()
{
    MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
}

// One line, and its neighbours.
class SaisieLigne : public ContexteStandard {
public:
    using Garde = std::function<void(const F_DESCOMP&)>;

    SaisieLigne(const std::vector<F_DESCOMP>& lignes, int rang,
                const EditeurCompetences::Options& options, Garde garde)
        : ContexteStandard(options.modifiable && !options.modifiable()), lignes_(lignes),
          rang_(rang), options_(options), garde_(std::move(garde))
    {
        bindRecord(ligne_);
        bindRecord(code_);
        read();
        declareSaving([this] { return ligne_ != lignes_[rang_]; }, [this] { return write(); });
        FIN_STD_DeclareCommande(Commande::Precedente, [this] { return pass(-1); });
        FIN_STD_DeclareCommande(Commande::Suivante, [this] { return pass(1); });
        FIN_STD_DeclareCommande(commandeAnnexe, [this] {
            options_.annexe(code_);
            return ScreenAnswer::Redisplay;
        });
    }

    void init() override
    {
        ContexteStandard::init();
        showCommandes();
    }

private:
    void read()
    {
        ligne_ = lignes_[rang_];
        code_ = codeDeLaLigne(ligne_);
        setSubtitle(code_.TCC_Intitule);
    }

    void showCommandes()
    {
        MENU_RetireCommande(!options_.hasAnnexe || !options_.hasAnnexe(code_), commandeAnnexe);
    }

    bool write()
    {
        if (ligne_ != lignes_[rang_])
            garde_(lignes_[rang_] = ligne_);
        return true;
    }

    ScreenAnswer pass(int pas)
    {
        const int voisin = rang_ + pas;
        if (voisin < 0 || voisin >= std::ssize(lignes_)) {
            bip_erreur();
            return ScreenAnswer::Stay;
        }
        if (!mayLeave())
            return ScreenAnswer::Stay;
        rang_ = voisin;
        read();
        showCommandes();
        return ScreenAnswer::Redisplay;
    }

    std::vector<F_DESCOMP> lignes_;
    int rang_;
    const EditeurCompetences::Options& options_;
    const Garde garde_;
    F_DESCOMP ligne_;
    F_TABGCC code_;
};

} // namespace

F_TABGCC codeDeLaLigne(const F_DESCOMP& ligne)
{
    const auto codes = openFile<F_TABGCC>();
    const bool profil = ligne.CCC_TypeFiche == ProprietaireCompetences::ProfilsRequis;
    PrepareCleTableCompetences(
        *codes, profil ? TableCompetences::Profils : TableCompetences::Competences, ligne.CCC_Code);
    return found(SCHERCHER(codes, 1)) ? *codes : F_TABGCC();
}

EditeurCompetences::EditeurCompetences(ContexteStandard& ecran, Options options)
    : ecran_(ecran), options_(std::move(options))
{
    const QString nom = "competence" + QString::number(options_.liste);
    ecran_.bindRecord(ligne_, nom);
    ecran_.bindRecord(code_, "code" + nom);
    rows_ = &MemoryRows::declare(ecran_, options_.liste, lignes_, [this](const F_DESCOMP& ligne) {
        ligne_ = ligne;
        code_ = codeDeLaLigne(ligne);
    });
    rows_->beforeFill = [this] { reread(); };
    rows_->onSelection = [this] { showCommandes(); };
    ecran_.FIN_STD_DeclareCommande(options_.commande, [this] { return add(); });
    ecran_.FIN_STD_DeclareCommande(options_.commande + 1, [this] { return edit(); });
    ecran_.FIN_STD_DeclareCommande(options_.commande + 2, [this] { return remove(); });
}

void EditeurCompetences::showCommandes()
{
    const bool modifiable = !options_.modifiable || options_.modifiable();
    MENU_ActiveCommande(modifiable, options_.commande);
    MENU_ActiveCommande(modifiable && rows_->hasCurrent(), options_.commande + 1);
    MENU_ActiveCommande(modifiable && rows_->hasCurrent(), options_.commande + 2);
}

void EditeurCompetences::reread()
{
    lignes_ = competencesDe(options_.proprietaire());
    for (F_DESCOMP& ligne : lignes_) {
        const auto modifiee = modifiees_.find(ligne.CCC_Code.text());
        if (modifiee != modifiees_.end())
            ligne = modifiee->second;
    }
}

ScreenAnswer EditeurCompetences::add()
{
    const ProprietaireCompetences proprietaire = options_.proprietaire();
    const std::vector<F_TABGCC> codes = TABGCC_L_ChoisitCodes(proprietaire.table());
    if (codes.empty())
        return ScreenAnswer::Stay;
    F_DESCOMP modele;
    modele.CCC_Ponderation = 1;
    if (options_.modele)
        modele = options_.modele();
    if (addCompetences(proprietaire, codes, modele))
        modifie_ = true;
    else
        refuseEcriture();
    return ScreenAnswer::Redisplay;
}

ScreenAnswer EditeurCompetences::edit()
{
    if (!rows_->hasCurrent())
        return ScreenAnswer::Stay;
    OuvreEcran(options_.ecran, std::make_shared<SaisieLigne>(lignes_, rows_->current(), options_,
                                                             [this](const F_DESCOMP& ligne) {
                                                                 modifiees_[ligne.CCC_Code] = ligne;
                                                                 modifie_ = true;
                                                             }));
    return ScreenAnswer::Redisplay;
}

ScreenAnswer EditeurCompetences::remove()
{
    if (!rows_->hasCurrent()) {
        bip_erreur();
        return ScreenAnswer::Stay;
    }
    const F_DESCOMP ligne = lignes_[rows_->current()];
    const F_TABGCC code = codeDeLaLigne(ligne);
    if (MAIN_AfficheMessage(Boite::Question, MessageStandard::RetirerLaLigne, code.TCC_Intitule) !=
        Reponse::Oui)
        return ScreenAnswer::Stay;
    const std::function<bool()> avecElle = options_.avecElle ? options_.avecElle(code) : nullptr;
    const Reservation reservation = reserveDeletion();
    if (!reservation)
        return ScreenAnswer::Stay;
    Transaction transaction;
    if ((!avecElle || avecElle()) && removeCompetence(ligne) && transaction.commit()) {
        modifie_ = true;
        modifiees_.erase(ligne.CCC_Code);
    } else {
        refuseEcriture();
    }
    return ScreenAnswer::Redisplay;
}

bool EditeurCompetences::validate()
{
    const ProprietaireCompetences proprietaire = options_.proprietaire();
    return std::ranges::all_of(modifiees_ | std::views::values,
                               [&](F_DESCOMP ligne) {
                                   ligne.CCC_CodeEntite = proprietaire.code; // a copy has its own
                                   return editCompetence(ligne);
                               }) &&
           validateCompetences(proprietaire, true);
}

bool EditeurCompetences::cancel()
{
    return validateCompetences(options_.proprietaire(), false);
}

void declareLineScreens()
{
    for (const int ecran : {1126, 1127, 1139, 1157})
        declareScreenSample(ecran, [ecran] {
            const auto lignes = openFile<F_DESCOMP>();
            SPREMIERE(lignes, 1);
            static const EditeurCompetences::Options options;
            OuvreEcran(ecran, std::make_shared<SaisieLigne>(std::vector{*lignes}, 0, options,
                                                            [](const F_DESCOMP&) {}));
        });
}

} // namespace ravo
