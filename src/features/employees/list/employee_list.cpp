#include "features/employees/list/employee_list.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/forms/input_masks.h"
#include "core/payroll/employees/new_employee.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "core/session/rights.h"
#include "features/employees/list/amount_lists.h"
#include "features/employees/list/item_values.h"
#include "features/employees/list/optional_columns.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

const JeuModes famillesDeListe = {0, 1, familleDetail};

std::shared_ptr<ListeSalaries> listOf(const ProfilListe& profil, const QString& matricule = {})
{
    switch (profil.genre) {
    case GenreListe::Participation:
        return std::make_shared<ListeParticipation>(profil);
    case GenreListe::ValeursRubriques:
        return std::make_shared<ListeValeurs>(profil, matricule);
    default:
        return std::make_shared<ListeAcomptes>(profil);
    }
}

// A number typed where no mask gives it the company's form is found all the same, and takes it.
bool findCode(const DemandeCode& demande)
{
    const File<F_SAL> salarie = demande.owner.files().add<F_SAL>();
    const QString typed = demande.code.text();
    for (const QString& code : {typed, MASQUE_Applique(masqueMatricule, false, typed.trimmed())}) {
        if (!found(ChercheSalarie(salarie, code)) || isReservedCode(salarie))
            continue;
        return takeSpelling(demande, salarie->SA_Matricule);
    }
    return false;
}

bool chooseCode(const DemandeCode& demande)
{
    // The caller's test looks at his own variable.
    const auto accepte = [&demande](const F_SAL& salarie) {
        *demande.owner.files().add<F_SAL>() = salarie;
        return demande.accepte();
    };
    ChoixSalarie choix;
    if (demande.accepte)
        choix.accepte = accepte;
    QString matricule = demande.code.text();
    if (!SAL_L_ChoisitSalarie(matricule, choix))
        return false;
    demande.code.setText(matricule);
    return true;
}

// A screen that the list opens on its first employee.
void declareSampleOver(GenreListe genre, int ecran, Command command)
{
    declareScreenSample(ecran, [=] {
        const ProfilListe profil = profilDeListe(genre);
        const auto liste = listOf(profil);
        const auto send = [&] {
            liste->marques.add(liste->salarie.recordNumber());
            liste->ecran().postCommand(command);
        };
        OuvreEcran(profil.ecran, liste, {.init = send, .alwaysModal = true});
    });
}

void declareSamples()
{
    using enum GenreListe;
    using namespace CommandeListe;
    for (const GenreListe genre : {Fiches, Acomptes, Bulletins, HistoriqueBulletins,
                                   GenreListe::Participation, GenreListe::ValeursRubriques})
        declareScreenSample(profilDeListe(genre).ecran, [genre] { SAL_L_OuvreListe(genre); });
    declareScreenSample(EcranListeHistoriqueCumuls,
                        [] { SAL_L_OuvreListe(HistoriqueBulletins, EcranListeHistoriqueCumuls); });
    for (const int ecran : {EcranChoixSalarie, EcranChoixSalaries}) {
        declareScreenSample(ecran, [ecran] {
            QString matricule;
            SAL_L_ChoisitSalarie(matricule,
                                 {ecran, ecran == EcranChoixSalaries ? ChoixMultiple : Fiches});
        });
    }
    declareSampleOver(Acomptes, 403, {Command::Field, HistoriqueAcompteCourant});
    declareSampleOver(Acomptes, 438, {Command::Screen, AcompteCommun});
    declareSampleOver(Acomptes, 441, {Command::Field, DetailAcomptes});
    declareSampleOver(Acomptes, 1058, {Command::Field, SaisirAcompte});
    declareSampleOver(GenreListe::Participation, 546, {Command::Screen, ParticipationCommune});
    declareSampleOver(GenreListe::Participation, 1059, {Command::Field, SaisirParticipation});
    declareSampleOver(Fiches, 1375, {Command::Field, Hierarchie});
}

// Closed payslips can be corrected from their list.
bool confirmeHistorique(const ProfilListe& profil)
{
    constexpr int droitHistorique = 17100;
    constexpr int boiteHistorique = 367;
    return profil.genre != GenreListe::HistoriqueBulletins ||
           profil.ecran == EcranListeHistoriqueCumuls ||
           !UFILED_FonctionAutorisee(droitHistorique) ||
           MAIN_AfficheBoite(boiteHistorique, programText(u"SLHIS1"), programText(u"SLHIS2")) !=
               Reponse::Abandonner;
}

} // namespace

void SAL_L_OuvreListe(GenreListe genre, int ecran, const QString& matricule)
{
    const ProfilListe profil = profilDeListe(genre, ecran);
    if (!confirmeHistorique(profil))
        return;
    EXECUTE2_OuvreEcran(profil.traitement, profil.ecran, [&] { return listOf(profil, matricule); },
                        {.modes = famillesDeListe, .workspace = true});
}

bool SAL_L_ChoisitSalarie(QString& matricule, const ChoixSalarie& choix)
{
    const ProfilListe profil = profilDeListe(choix.genre, choix.ecran);
    const auto liste =
        chooseInList<ListeSalaries>(profil.traitement, profil.ecran, profil, &choix, matricule);
    if (!liste)
        return false;
    matricule = liste->salarie->SA_Matricule;
    SELECT_TransfereTout(&liste->marques, choix.marques, false);
    return true;
}

void registerEmployeeList()
{
    for (const int ouverture : {0, CommandeListe::SaisirAcompte, CommandeListe::SaisirParticipation,
                                CommandeListe::Carriere})
        offerListsOf(ouverture);
    watchEmployeeActions(offerListsOf);
    registerChooser(NatureCode::Salarie,
                    {.cherche = findCode, .choisit = chooseCode, .cree = {}, .droitCreation = {}});
    declareListProperties("T_RENSSAL", colonnesDesSalaries);
    declareSamples();
}

} // namespace ravo
