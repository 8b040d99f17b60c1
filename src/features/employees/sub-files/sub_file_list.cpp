// The list of one of an employee's sub-files.
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/employees/sample_employee.h"
#include "features/employees/sub-files/sub_file_screens.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"

namespace ravo {
namespace {

constexpr Byte dernierOrdre = 255;

// In the order of Annexe.
constexpr std::array ecransDeListe{209, 208, 214, 212};

template <DictionaryRecord R>
class ListeAnnexe : public ContexteListe {
public:
    ListeAnnexe(int genre, Byte R::*marque, F_RENSSAL& personnel, bool modifiable)
        : genre_(genre), marque_(marque), personnel_(personnel), modifiable_(modifiable)
    {
        prepareCle(Bord::Debut);
        FSS_L_InitContexteListe({.fichier = annexe_});
        setSubtitle(nomComplet(personnel));
        onListCommand(Commande::Modifier, [this](OptionsFiche options) {
            options.consultation |= !modifiable_;
            changed |= enterAnnexe(genre_, personnel_, options);
        });
        if (modifiable) {
            onListCommand(Commande::Creer, [this] { add(); });
            onListCommand(Commande::Supprimer, [this] { remove(); });
        }
    }

    bool changed = false;

private:
    RowAnswer acceptLigne() override
    {
        if (annexe_->SA_Matricule != personnel_.SA_Matricule)
            return RowAnswer::Stop;
        return acceptIf(!(*annexe_.*marque_ & MarqueAnnexe::Supprimee));
    }

    bool prepareCle(Bord bord) override
    {
        PoseCleSalarieOrdre(*annexe_, personnel_.SA_Matricule,
                            bord == Bord::Fin ? dernierOrdre : Byte(0));
        return true;
    }

    void ligneChoisie() override
    {
        if (!modifiable_)
            MENU_RenommeCommande(programText(u"ANXCON"), Commande::Modifier);
    }

    void add()
    {
        if (nbLignes() >= maximumAnnexes(genre_)) {
            MAIN_AfficheMessage(Boite::Information, MessageStandard::FichierPlein);
            return;
        }
        changed |= enterAnnexe(genre_, personnel_, {.mode = ModeFiche::Creation});
    }

    void remove()
    {
        changed = true;
        Byte& marque = *annexe_.*marque_;
        const bool ajoutee = marque & MarqueAnnexe::Ajoutee;
        marque = MarqueAnnexe::Supprimee;
        writeAtomically(
            annexe_, [&] { return ajoutee ? SDETRUIRE(annexe_) : SMODIFIER(annexe_); }, {},
            "FSSSUP");
        recompteAnnexes(genre_, personnel_);
    }

    const File<R> annexe_ = files().template add<R>();
    const int genre_;
    Byte R::*marque_;
    F_RENSSAL& personnel_;
    const bool modifiable_;
};

template <DictionaryRecord R>
bool open(int genre, Byte R::*marque, F_RENSSAL& personnel, bool modifiable)
{
    const auto liste = std::make_shared<ListeAnnexe<R>>(genre, marque, personnel, modifiable);
    OuvreEcran(ecransDeListe.at(genre - 1), liste, {.alwaysModal = true});
    return liste->changed;
}

} // namespace

bool openListeAnnexe(int genre, F_RENSSAL& personnel, bool modifiable)
{
    switch (genre) {
    case Annexe::Employeurs:
        return open(genre, &F_MUL::ZR_MU_FlagInfosGenerales, personnel, modifiable);
    case Annexe::Enfants:
        return open(genre, &F_ENF::ZR_EF_FlagInfosGenerales, personnel, modifiable);
    case Annexe::Permis:
        return open(genre, &F_PER::ZR_PE_FlagInfosGenerales, personnel, modifiable);
    case Annexe::Diplomes:
        return open(genre, &F_DIP::ZR_DI_FlagInfosGenerales, personnel, modifiable);
    default:
        return false;
    }
}

void registerSubFiles()
{
    for (int genre = Annexe::Employeurs; genre <= Annexe::Langues; ++genre) {
        declareScreenSample(ecranFicheAnnexe(genre), [genre] {
            F_RENSSAL personnel = sampleEmployee<F_RENSSAL>();
            enterAnnexe(genre, personnel, {.mode = ModeFiche::Creation});
        });
    }
    for (int genre = Annexe::Employeurs; genre <= Annexe::Diplomes; ++genre) {
        declareScreenSample(ecransDeListe[genre - 1], [genre] {
            F_RENSSAL personnel = sampleEmployee<F_RENSSAL>();
            openListeAnnexe(genre, personnel, true);
        });
    }
}

} // namespace ravo
