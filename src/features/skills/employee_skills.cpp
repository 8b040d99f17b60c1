#include "features/skills/employee_skills.h"

#include "core/database/file_set.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "features/employees/sub-files/sub_file_screens.h"
#include "features/skills/skill_lines_editor.h"
#include "toolkit/common/record_extensions.h"

namespace ravo {
namespace {

constexpr int ecranCompetence = 1139;
constexpr int listeDeLaFiche = 18;
constexpr int premiereCommande = 7010;
constexpr int messageSupprimerAussi = 424;

// The sub-file whose records stand for skills of that kind; 0 for a plain skill.
int annexeDe(const F_TABGCC& code)
{
    switch (code.TCC_TypeCompetence) {
    case GenreDeCompetence::Langue:
        return Annexe::Langues;
    case GenreDeCompetence::Permis:
        return Annexe::Permis;
    case GenreDeCompetence::Diplome:
        return Annexe::Diplomes;
    default:
        return 0;
    }
}

template <typename R>
bool estDe(const RecordFile& fichier, const ShortString<10>& code)
{
    return fichier.as<R>()->TCC_CodeCompetence == code;
}

class PageCompetences : public ExtensionFiche {
public:
    PageCompetences(ContexteFiche& fiche, F_RENSSAL& personnel)
        : fiche_(fiche), personnel_(personnel)
    {
    }

    bool modified() const override { return annexeEnAttente_ || competences_.isModified(); }
    void recordLoaded() override { saved(); }
    bool commit() override { return competences_.validate(); }
    void saved() override
    {
        competences_.oublieModifications();
        annexeEnAttente_ = false;
    }
    // The record screen undoes the marks, with those of the sub-files.
    bool rollback() override
    {
        saved();
        return true;
    }

private:
    EditeurCompetences::Options editeur()
    {
        using P = ProprietaireCompetences;
        return {.liste = listeDeLaFiche,
                .ecran = ecranCompetence,
                .commande = premiereCommande,
                .proprietaire =
                    [this] {
                        return P{P::Acquises, P::Salarie, personnel_.SA_Matricule};
                    },
                .modele = [this] { return nouvelle(); },
                .modifiable =
                    [this] {
                        return fiche_.FIN_STD_FicheModifiable() &&
                               !personnel_.SA_Matricule.isBlank();
                    },
                .avecElle = [this](const F_TABGCC& code) { return suppressionDe(code); },
                .annexe = [this](const F_TABGCC& code) { openAnnexe(code); },
                .hasAnnexe = [this](const F_TABGCC& code) { return hasAnnexe(code); }};
    }

    F_DESCOMP nouvelle() const
    {
        F_DESCOMP ligne;
        const Day embauche = personnel_.FP_Societe_.DateDEmbauche;
        ligne.CCC_Ponderation = 1;
        ligne.CCC_Date = fiche_.creating() && embauche != 0 ? embauche.get() : DonneDateDuJour();
        return ligne;
    }

    // His record that stands for that skill; 0 when he has none.
    RecordNumber annexe(const F_TABGCC& code)
    {
        const int genre = annexeDe(code);
        const RecordFile fichier = DonneFichierAnnexe(apart_, genre);
        const auto test = genre == Annexe::Langues  ? estDe<F_LANGUE_SALARIE>
                          : genre == Annexe::Permis ? estDe<F_PER>
                                                    : estDe<F_DIP>;
        for (const RecordNumber numero : annexesDuSalarie(apart_, genre, personnel_.SA_Matricule)) {
            if (readAt(fichier, numero) && test(fichier, code.TCC_Code))
                return numero;
        }
        return 0;
    }

    bool hasAnnexe(const F_TABGCC& code)
    {
        const int genre = annexeDe(code);
        return genre != 0 && (annexe(code) != 0 ||
                              std::ssize(annexesDuSalarie(apart_, genre, personnel_.SA_Matricule)) <
                                  maximumAnnexes(genre));
    }

    void openAnnexe(const F_TABGCC& code)
    {
        const RecordNumber existante = annexe(code);
        annexeEnAttente_ |=
            enterAnnexe(annexeDe(code), personnel_,
                        {.mode = existante != 0 ? ModeFiche::Modification : ModeFiche::Creation,
                         .record = existante,
                         .consultation = !fiche_.FIN_STD_FicheModifiable()},
                        code.TCC_Code);
    }

    // What goes with a skill that is deleted: its licence, if the user agrees.
    std::function<bool()> suppressionDe(const F_TABGCC& code)
    {
        const int genre = annexeDe(code);
        const RecordNumber numero = genre == 0 ? 0 : annexe(code);
        if (numero == 0 || MAIN_AfficheMessage(Boite::Question, messageSupprimerAussi,
                                               code.TCC_Intitule.text()) != Reponse::Oui)
            return {};
        return [=, this] {
            const bool done = removeAnnexe(apart_, genre, numero);
            recompteAnnexes(genre, personnel_);
            return done;
        };
    }

    ContexteFiche& fiche_;
    F_RENSSAL& personnel_;
    FileOwner apart_;
    bool annexeEnAttente_ = false;
    EditeurCompetences competences_{fiche_, editeur()};
};

} // namespace

void registerEmployeeSkills()
{
    addRecordExtension(
        "competences",
        [](ContexteFiche& fiche, F_RENSSAL& personnel) {
            return std::make_unique<PageCompetences>(fiche, personnel);
        },
        PageSalarie::Competences);
}

} // namespace ravo
