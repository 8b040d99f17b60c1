// The yearly declaration of the training expenses: corrected on the screen, stored and printed.
#include "core/payroll/training/declaration_2483.h"
#include "core/report-objects/counted_payslips.h"
#include "core/report-objects/report.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/training/training.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int ecranDeclaration = 1275;
constexpr int masqueDeclaration = 3;
constexpr int Enregistrer2483 = 240;
enum Message { FermerSansEnregistrer = 7204, DeclarationIncomplete = 449, EnregistrerDAbord = 73 };

class EcranDeclaration : public ContexteStandard {
public:
    EcranDeclaration(TForm2483 forme, bool enregistree, const QString& manque)
        : forme_(std::move(forme)), enregistree_(enregistree), manque_(manque)
    {
        bindRecord(forme_.fiche);
        bind("nonCalcules", manque_);
        visibleIf(champNonCalcules, [this] { return !manque_.isEmpty(); });
        declareValeurs();
        for (const auto& [champ, conventions] : {std::pair(50, false), {51, true}})
            onValidate(champ, [conventions = conventions, this](FieldCall& call) {
                if (!call.changed())
                    return Answer::Yes;
                if (!call.field.donnee.setNumber(call.value.number()))
                    return Answer::No;
                forme_.CalculeTotaux();
                forme_.CalculeMontants(conventions);
                enregistree_ = false;
                return Answer::YesRedisplay;
            });
        onValidate(52, [this](FieldCall& call) {
            enregistree_ &= !call.changed();
            return Answer::Yes;
        });
        FIN_STD_DeclareCommande(Enregistrer2483, [this] {
            return complete() && save() ? ScreenAnswer::Redisplay : ScreenAnswer::Stay;
        });
        FIN_STD_FixeMessageConfirmation(FermerSansEnregistrer);
        FIN_STD_DeclareTestCommande(Commande::Fermer, [this](CommandCall&) {
            return enregistree_ ? Check::GoOn : Check::Confirm;
        });
        edition_.setMasque(tableDesMasquesDeFormation, masqueDeclaration);
        edition_.onLevel(
            0,
            [this](DemandeFiche demande) -> int {
                if (demande == DemandeFiche::Premiere)
                    page_ = 1;
                else if (demande == DemandeFiche::Suivante && page_++ == 1)
                    return ReponseFiche::SurNouvellePage;
                return page_ > 2 ? ReponseFiche::Fin : ReponseFiche::Prete;
            },
            [this] { return Blocs{std::min(page_, 2)}; });
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return print(); });
        changing_.erase(Commande::Valider);
    }

private:
    ScreenAnswer print()
    {
        if (!complete() ||
            (!enregistree_ &&
             MAIN_AfficheMessage(Boite::Question, EnregistrerDAbord) == Reponse::Oui && !save()))
            return ScreenAnswer::Stay;
        edition_.execute();
        return edition_.reponse;
    }

    void declareValeurs()
    {
        auto& d = forme_.derivees;
        const std::pair<const char*, ValueRef> valeurs[] = {
            {"hommes", d.hommes},
            {"femmes", d.femmes},
            {"hommesFormes", d.hommesFormes},
            {"femmesFormees", d.femmesFormees},
            {"heures", d.heures},
            {"salariesDIF", d.salariesDIF},
            {"heuresDIF", d.heuresDIF},
            {"heuresOuvertesDIF", d.heuresOuvertesDIF},
            {"cifDu", d.cifDu},
            {"soldeCIF", d.soldeCIF},
            {"profDu", d.profDu},
            {"soldeProf", d.soldeProf},
            {"participationDue", d.participationDue},
            {"versementsOrganismes", d.versementsOrganismes},
            {"depenses", d.depenses},
            {"excedent", d.excedent},
            {"insuffisance", d.insuffisance},
            {"report2", d.report2},
            {"report3", d.report3},
            {"reports", d.reports},
            {"insuffisanceApresReport", d.insuffisanceApresReport},
            {"cddDu", d.cddDu},
            {"soldeCDD", d.soldeCDD},
            {"majoration", d.majoration},
            {"sousTotalTresor", d.sousTotalTresor},
            {"totalTresor", d.totalTresor}};
        for (const auto& [nom, valeur] : valeurs)
            bind(nom, valeur);
        // What may be carried over comes from the three years before.
        for (int rang = 0; rang < std::ssize(annees_); ++rang)
            bind("annee" + QString::number(rang + 1),
                 annees_[rang] = std::max(forme_.fiche.CER_Annee - rang - 1, 0));
        const QString annee = QString::number(forme_.fiche.CER_Annee);
        const QString titres[] = {LibelleCodeC(871) + annee,
                                  LibelleCodeC(872) + annee,
                                  LibelleCodeC(873) + annee,
                                  LibelleCodeC(874) + LibelleCodeC(875) + annee,
                                  LibelleCodeC(876) + LibelleCodeC(877) + annee,
                                  LibelleCodeC(878) + LibelleCodeC(879) + annee};
        for (std::size_t i = 0; i < titres_.size(); ++i)
            bind("titre" + QString::number(i + 1), titres_[i] = titres[i].simplified());
    }

    bool complete() const
    {
        const QStringList manquants = forme_.manquants();
        return manquants.isEmpty() || MAIN_AfficheMessage(Boite::Question, DeclarationIncomplete,
                                                          manquants.join(", ")) == Reponse::Oui;
    }

    bool save()
    {
        enregistree_ = forme_.Enregistre();
        if (!enregistree_)
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
        return enregistree_;
    }

    TForm2483 forme_;
    bool enregistree_;
    QString manque_;
    TObjetEdition edition_{*this};
    std::array<int, 3> annees_{};
    std::array<QString, 6> titres_;
    int page_ = 1;
};

} // namespace

void openDeclaration2483(const TForm2483& forme, bool enregistree, const QString& manque)
{
    OuvreEcran(ecranDeclaration, std::make_shared<EcranDeclaration>(forme, enregistree, manque));
}

} // namespace ravo
