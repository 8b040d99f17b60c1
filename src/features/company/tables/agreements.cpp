#include "features/company/tables/agreements.h"

#include "core/datamodel/company/shared_identity.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "core/session/run_mode.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"

#include <QRegularExpression>

namespace ravo {
namespace {

constexpr int traitement = 122;
constexpr int droitCreer = 12201;
constexpr int requeteListe = 1;
enum Ecran { Liste = 190, FicheConvention = 4107, Edition = 4108 };
constexpr int tableDesMasques = 4;
enum Masque { Imprime = 4, Exporte = 8 };

class Convention : public FicheCodee<F_COL> {
public:
    explicit Convention(const OptionsFiche& options, const QString& code = {})
        : FicheCodee(
              options, [](F_COL& fiche) { return ValueRef(fiche.CO_Code); }, code)
    {
        markStubsIn(fiche.ZR_HC_FlagInfosgeneral);
        whileSaving([] { return modeExecution() != ModeExecution::Normal || carryConvention(); });
    }

private:
    void recordLoaded() override { setSubtitle(fiche.CO_Code); }

    // Most companies give it its number in the national list for a code.
    void beforeWrite() override
    {
        static const QRegularExpression national("^\\d{4}$");
        const QString code = fiche.CO_Code.text().trimmed();
        if (fiche.CO_CodeDADSU.isBlank() && national.match(code).hasMatch())
            fiche.CO_CodeDADSU = code;
        FicheCodee::beforeWrite();
    }
};

struct EditionConventions : EditionIntervalle {
    File<F_COL> conventions = files().add<F_COL>();

    EditionConventions()
    {
        std::vector<Borne> codes;
        for (const F_COL& convention : records(conventions, 1))
            codes.push_back({convention.CO_Code, convention.CO_Intitule});
        declareRange(
            codes, [](QString& code, const QString&) { return ChoisitConventionCollective(code); });
        onLevel(0,
                lectureDuFichier(conventions, 1, [this] { return inRange(conventions->CO_Code); }));
    }

    bool composeRangs() override
    {
        setMasque(tableDesMasques, export_ ? Exporte : Imprime);
        return hasRecord(SPREMIERE(conventions, 1)) || nothingToPrint();
    }
};

void editConventions()
{
    OuvreEcran(Edition, std::make_shared<EditionConventions>());
}

struct ListeConventions : ContexteListe {
    File<F_COL> convention = files().add<F_COL>();

    explicit ListeConventions(ModeListe mode, const QString& code = {})
    {
        PrepareCleConvention(convention, code);
        FSS_L_InitContexteListe({.fichier = convention, .mode = mode, .requete = requeteListe});
        FSS_L_DeclareRecherche(convention->CO_Code, convention->CO_Intitule);
        onListCommand({Commande::Creer, Commande::Modifier}, [](const OptionsFiche& options) {
            openFiche<Convention>(FicheConvention, options);
        });
        onListCommand(Commande::Imprimer, editConventions);
        onListCommand(Commande::Supprimer, [this] { deleteFiche(*this, convention); });
    }

    RowAnswer acceptLigne() override
    {
        return acceptIf(!isStub(convention->ZR_HC_FlagInfosgeneral));
    }
};

} // namespace

void COL_L_GereConventions()
{
    EXECUTE2_OuvreListe<ListeConventions>(traitement, Liste, ModeListe::Gestion);
}

bool ChoisitConventionCollective(QString& code)
{
    const auto liste = chooseInList<ListeConventions>(traitement, Liste, ModeListe::Choix, code);
    if (liste)
        code = liste->convention->CO_Code;
    return bool(liste);
}

void GereConventionCollective(QString& code)
{
    manageFiche<Convention>(FicheConvention, code, OptionsFiche{.mode = ModeFiche::Creation}, code);
}

void registerAgreements()
{
    registerCommand(
        {.numero = traitement, .besoin = Besoin::SocieteOuPlan, .run = COL_L_GereConventions});
    registerChooser(NatureCode::ConventionCollective,
                    {.cherche =
                         [](const DemandeCode& demande) {
                             const auto conventions = demande.owner.files().add<F_COL>();
                             return UTILGA_ChercheCode(conventions, demande.code.text()) &&
                                    takeSpelling(demande, conventions->CO_Code);
                         },
                     .choisit = onTextCode(
                         [](QString& code, int) { return ChoisitConventionCollective(code); }),
                     .cree = onTextCode([](QString& code, int) { GereConventionCollective(code); }),
                     .droitCreation = [](int) { return droitCreer; }});

    declareScreenSample(Liste, COL_L_GereConventions);
    declareScreenSample(FicheConvention, [] {
        QString code = "METALLURG";
        GereConventionCollective(code);
    });
    declareScreenSample(Edition, editConventions);
}

} // namespace ravo
