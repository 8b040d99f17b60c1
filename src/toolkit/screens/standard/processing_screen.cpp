#include "toolkit/screens/standard/processing_screen.h"

#include "core/forms/lists/list_descriptor.h"
#include "core/forms/lists/typed_name.h"
#include "core/forms/marks/shared_selection.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/rights.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/screens/standard/several_windows.h"
#include "toolkit/windows/layout/screen_body.h"
#include "toolkit/windows/screen_window.h"

#include <QScopedValueRollback>

namespace ravo {

namespace {

constexpr int functionsPerProcessing = 100;

int subCodeOf(int command)
{
    static const std::map<int, int> subCodes = {{Commande::Creer, 1},     {Commande::Modifier, 2},
                                                {Commande::Supprimer, 3}, {Commande::Imprimer, 4},
                                                {Commande::Importer, 5},  {Commande::Dupliquer, 6},
                                                {Commande::Consulter, 7}};
    return subCodes.contains(command) ? subCodes.at(command) : 0;
}

bool bringOpenRecordForward(const ContexteStandard& contexte, const FieldCall& call)
{
    const RecordFile file = SAISVARS_SourceListe(call.field.NoListe);
    const bool creates = call.command == Commande::Creer || call.command == Commande::Dupliquer;
    const bool opens = call.command == Commande::Modifier || call.command == Commande::Supprimer ||
                       call.command == Commande::Consulter;
    if (!file || !(creates || (opens && file.recordNumber() != 0)))
        return false;
    if (opens && call.command != Commande::Supprimer &&
        dynamic_cast<const PlusieursFenetres*>(&contexte))
        return false;
    const ContexteFiche* open = openRecordScreen(contexte, file, creates ? 0 : file.recordNumber());
    if (open)
        open->ecran().bringForward();
    return open;
}

// `once` answers whether the run goes on.
void forEachSelectedRow(const ContexteEcran& contexte, int command, bool reportRefusal,
                        const std::function<bool()>& once)
{
    if (command == 0 || GBITMAP_ValeurCourante(contexte) <= 1 ||
        GBITMAP_SurMarques(command, contexte)) {
        once();
    } else if (!GBITMAP_AccepteCommande(command, contexte)) {
        if (reportRefusal)
            MAIN_AfficheMessage(Boite::Information, MessageStandard::SelectionMultiple);
    } else if (command == Commande::Supprimer) {
        deleteSelectedRows(contexte, once);
    } else {
        while (GBITMAP_TraiteSuivant(contexte) && once()) {
        }
    }
}

Answer guardCommand(const ContexteStandard& contexte, FieldCall& call)
{
    if (!call.validating())
        return call.callPrevious();

    Answer answer = Answer::Yes;
    const int asked = call.command;
    forEachSelectedRow(contexte, asked, true, [&] {
        if (bringOpenRecordForward(contexte, call))
            return false;
        const int command =
            asked == Commande::Modifier && !EXECUTE2_CommandeAutorisee(contexte, asked)
                ? Commande::Consulter
                : asked;
        if (!EXECUTE2_CommandeAutorisee(contexte, command)) {
            reportMissingRight();
            answer = Answer::No;
            return false;
        }
        const QScopedValueRollback seen(call.command, command);
        answer = call.callPrevious();
        return true;
    });
    return answer;
}

} // namespace

int EXECUTE2_OuvreEcran(int traitement, int numero,
                        const std::function<std::shared_ptr<ContexteStandard>()>& create,
                        ScreenOptions options)
{
    std::shared_ptr<ContexteStandard> contexte;
    const int function = traitement * functionsPerProcessing;
    const bool unasked = typedName() && !typedName()->listWanted;
    if (unasked ? UFILED_FonctionAutorisee(function) : requireRight(function))
        contexte = create();
    if (!contexte)
        return OuvreEcran(numero, nullptr);

    contexte->numeroTraitement = traitement;
    options.init = [guarded = contexte.get(), init = std::move(options.init)] {
        if (init)
            init();
        TMyMDIChild& ecran = *TMyMDIChild::current();
        if (TEditChamps* list = ecran.body().firstList();
            list && list->descripteur().NoFonction == 0)
            list->descripteur().NoFonction = champCommandes;
        SAISVARS_AjouteProcChamp(champCommandes, [guarded](FieldCall& call) {
            // The lists of the screens opened over this one are not its business.
            return EcranCourant() == &guarded->ecran() ? guardCommand(*guarded, call)
                                                       : call.callPrevious();
        });
        ecran.FixeContexteAide(guarded->numeroTraitement);
    };
    return OuvreEcran(numero, std::move(contexte), std::move(options));
}

bool EXECUTE2_CommandeAutorisee(const ContexteStandard& contexte, int asked)
{
    const int command = contexte.standardFor(asked);
    if (subCodeOf(command) == 0 || contexte.numeroTraitement == 0)
        return true;
    const int function = contexte.numeroTraitement * functionsPerProcessing + subCodeOf(command);
    // A list that has no right of consultation must not be consulted by those refused the rest.
    if (command == Commande::Consulter && !currentRights().entries.empty() &&
        !UFILED_FonctionConnue(function))
        return false;
    // A creation has nothing to do with the row that happens to be selected.
    const bool onRow = contexte.droit && command != Commande::Creer;
    return UFILED_FonctionAutorisee(function, onRow ? contexte.droit() : UnDroit);
}

bool EXECUTE2_ChangeTraitement(ContexteStandard& contexte, int traitement)
{
    if (!requireRight(traitement * functionsPerProcessing))
        return false;
    contexte.numeroTraitement = traitement;
    return true;
}

void EXECUTE2_DeclareChampExecution(ContexteEcran& contexte, int numero)
{
    contexte.onField(numero, [&contexte](FieldCall& call) {
        Answer answer = Answer::Yes;
        forEachSelectedRow(contexte, call.validating() ? call.command : 0, false, [&] {
            answer = call.callPrevious();
            return true;
        });
        return answer;
    });
}

} // namespace ravo
