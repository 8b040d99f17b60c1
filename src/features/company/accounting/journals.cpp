#include "features/company/accounting/accounting.h"

#include "core/datamodel/records/F_ENT.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"

namespace ravo {
namespace {

constexpr int traitement = 562;
enum Ecran { Liste = 249, FicheJournal = 5620, Edition };
constexpr int masqueJournaux = 4;

class Journal : public FicheCodee<F_JNL> {
public:
    explicit Journal(const OptionsFiche& options, const QString& code = {})
        : FicheCodee(
              options, [](F_JNL& fiche) { return ValueRef(fiche.JL_Code); }, code)
    {
        onValidate(fiche.ZR_JL_CptTresorerie,
                   [](FieldCall& call) { return controlCode(call, NatureCode::CompteGeneral); });
    }

private:
    void recordLoaded() override { setSubtitle(fiche.JL_Code); }
};

struct EditionJournaux : EditionIntervalle {
    File<F_JNL> journaux = files().add<F_JNL>();

    EditionJournaux()
    {
        std::vector<Borne> codes;
        for (const F_JNL& journal : records(journaux, 1))
            codes.push_back({journal.JL_Code, journal.JL_Intitule});
        declareRange(codes, [](QString& code, const QString&) { return ChoisitJournal(code); });
        onLevel(0, lectureDuFichier(journaux, 1, [this] { return inRange(journaux->JL_Code); }));
    }

    bool composeRangs() override
    {
        setMasque(tableDesMasques, masqueDEdition(masqueJournaux, export_));
        return hasRecord(SPREMIERE(journaux, 1)) || nothingToPrint();
    }
};

void editJournaux()
{
    OuvreEcran(Edition, std::make_shared<EditionJournaux>());
}

struct ListeJournaux : ContexteListe {
    File<F_JNL> journal = files().add<F_JNL>();

    explicit ListeJournaux(ModeListe mode, const QString& code = {})
    {
        PrepareCleJournal(journal, code);
        FSS_L_InitContexteListe({.fichier = journal, .mode = mode});
        FSS_L_DeclareRecherche(journal->JL_Code, journal->JL_Intitule);
        onListCommand({Commande::Creer, Commande::Modifier}, [](const OptionsFiche& options) {
            openFiche<Journal>(FicheJournal, options);
        });
        onListCommand(Commande::Imprimer, editJournaux);
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, journal,
                             {.test =
                                  [code = journal->JL_Code] {
                                      return !anyRecord<F_ENT>([&](const F_ENT& piece) {
                                          return piece.JL_Journal == code;
                                      });
                                  },
                              .testFirst = true});
        });
    }
};

void manageJournaux()
{
    EXECUTE2_OuvreListe<ListeJournaux>(traitement, Liste, ModeListe::Gestion);
}

} // namespace

bool ChoisitJournal(QString& code)
{
    const auto liste = chooseInList<ListeJournaux>(traitement, Liste, ModeListe::Choix, code);
    if (liste)
        code = liste->journal->JL_Code;
    return bool(liste);
}

void registerJournals()
{
    registerCommand({.numero = traitement, .run = manageJournaux});
    registerChooser(NatureCode::Journal,
                    {.cherche =
                         [](const DemandeCode& demande) {
                             const auto journaux = demande.owner.files().add<F_JNL>();
                             PrepareCleJournal(journaux, demande.code.text());
                             return found(SCHERCHER(journaux, 1)) &&
                                    takeSpelling(demande, journaux->JL_Code);
                         },
                     .choisit = onTextCode([](QString& code, int) { return ChoisitJournal(code); }),
                     .cree = onTextCode([](QString& code, int) {
                         manageFiche<Journal>(FicheJournal, code,
                                              OptionsFiche{.mode = ModeFiche::Creation}, code);
                     }),
                     .droitCreation = [](int) { return traitement * 100 + 1; }});
    declareScreenSample(Liste, manageJournaux);
    declareScreenSample(FicheJournal, [] {
        QString code = "OD";
        manageFiche<Journal>(FicheJournal, code, OptionsFiche{.mode = ModeFiche::Creation}, code);
    });
    declareScreenSample(Edition, editJournaux);
}

} // namespace ravo
