// The parameters of careers and skills: the forms of their codes, their memo codes, the levels and
// the appreciations.
#include "features/skills/skill_parameters.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/payroll/skills/code_forms.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int ecran = 7003;
constexpr int commande = 399;
constexpr int groupe = 200;
constexpr int formes[] = {11, 17, 23}; // their numbers in the group, in the order of CodesCarriere
enum Message { FormeRefusee = 7004, CodesTropLongs, EchelonUtilise = 7009 };

bool niveauUtilise(int niveau)
{
    return anyRecord<F_DESCOMP>([=](const F_DESCOMP& each) { return each.CCC_Niveau == niveau; });
}

bool appreciationUtilisee(int appreciation)
{
    return anyRecord<F_ENTREVAL>([=](const F_ENTREVAL& each) {
        return each.ECC_AppreciationManager == appreciation ||
               each.ECC_AppreciationCollaborateur == appreciation;
    });
}

// Those that lose their name while they are in use.
QStringList echelonsPerdus(std::span<const ShortString<15>> anciens,
                           std::span<const ShortString<15>> nouveaux, bool (*utilise)(int))
{
    QStringList perdus;
    for (int rang = 0; rang < std::ssize(anciens); ++rang) {
        if (!anciens[rang].isBlank() && nouveaux[rang].isBlank() && utilise(rang))
            perdus << anciens[rang].text();
    }
    return perdus;
}

class ParametresCarrieres : public Fiche<F_PARFOR_GCC> {
public:
    ParametresCarrieres()
        : Fiche({.record = SocieteCourante->DonneParforGCC().DonneNumeroEnregistrement()})
    {
        bindGroup(groupe, [this](int numero) { return PARCAL_ResoutBloc(fiche, numero); });
        onValidate(20, [this](FieldCall& call) { return enterForme(call); });
        // Without its name, a step leaves the choices and the reports, with whoever stands on it.
        beforeSaving([this](CommandCall& call) {
            const auto& ancienne = fichier->PGCC_.GCC_;
            const auto& nouvelle = fiche.PGCC_.GCC_;
            const QStringList perdus =
                echelonsPerdus(ancienne.Niveaux, nouvelle.Niveaux, niveauUtilise) +
                echelonsPerdus(ancienne.Appreciations, nouvelle.Appreciations,
                               appreciationUtilisee);
            if (perdus.isEmpty())
                return Check::GoOn;
            MAIN_AfficheMessage(Boite::Information, EchelonUtilise, perdus.join('\n'));
            return call.stay();
        });
        whileSaving([this] {
            for (int rang = 0; rang < std::ssize(masques_); ++rang) {
                if (*masques_[rang] != avant_[rang] &&
                    !recodeCarriere(CodesCarriere(rang), *masques_[rang]))
                    return false;
            }
            return true;
        });
        afterClosing([](CommandCall& call) {
            if (call.outcome == Outcome::Done)
                PARFOR_LibellesCompetences();
        });
    }

private:
    void recordLoaded() override
    {
        for (int rang = 0; rang < std::ssize(masques_); ++rang)
            avant_[rang] = *masques_[rang];
    }

    Answer enterForme(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        const int rang = int(std::ranges::find(formes, call.field.CodeChamp) - formes);
        TMasqueCode masque = avant_[rang];
        const QString forme = call.value.text().trimmed().toUpper();
        const int refus = !setFormeDeCode(masque, forme)                  ? FormeRefusee
                          : !formeAcceptable(CodesCarriere(rang), masque) ? CodesTropLongs
                                                                          : 0;
        if (refus != 0) {
            MAIN_AfficheMessage(Boite::Information, refus);
            return Answer::No;
        }
        *masques_[rang] = masque;
        call.value.setText(forme);
        return Answer::YesRedisplay;
    }

    // In the order of CodesCarriere.
    const std::array<TMasqueCode*, 3> masques_{&fiche.PGCC_.GCC_.MasquePoste,
                                               &fiche.PGCC_.GCC_.MasqueComp,
                                               &fiche.PGCC_.GCC_.MasqueProfil};
    std::array<TMasqueCode, 3> avant_;
};

} // namespace

void registerSkillParameters()
{
    const auto ouvre = [] {
        SocieteCourante->DonneParforGCC().Charge();
        OuvreEcran(ecran, std::make_shared<ParametresCarrieres>());
    };
    registerCommand({.numero = commande,
                     .prealables = {Prealable::FermerTout},
                     .run = ouvre,
                     .droit = commande * 100});
    declareScreenSample(ecran, ouvre);
}

} // namespace ravo
