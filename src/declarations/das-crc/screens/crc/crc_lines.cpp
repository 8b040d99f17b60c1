// The prepared lines of the pension funds, which the user corrects before the file is written.
#include "database/company/bases.h"
#include "datamodel/records/F_CRC.h"
#include "datamodel/records/F_CRC0.h"
#include "datamodel/records/F_CRC2.h"
#include "declarations/das-crc/screens/crc/crc_screens.h"
#include "runtime/calendar.h"
#include "runtime/dates.h"
#include "screens/common/code_fields.h"
#include "screens/common/coded_record.h"
#include "screens/common/field_rules.h"
#include "ui/screens/lists/list_context.h"
#include "ui/screens/screen_audit.h"
#include "ui/screens/standard/deletion.h"

#include <QTime>

namespace ravo {
namespace {

constexpr int traitement = 238;
enum Ecran { ListeSalaries = 630, FicheSalarie = 629, ListeEtablissements = 631, FicheSite = 632 };

// The entries of F_CRC0 that say when lines were last changed by hand.
enum Correction { DesSalaries = 2, DesEtablissements = 3 };

int timeOfDay()
{
    const QTime now = QTime::currentTime();
    return now.hour() * 10000 + now.minute() * 100 + now.second();
}

bool noteCorrection(Correction correction)
{
    const auto parametres = openFile<F_CRC0>();
    if (!hasRecord(SPREMIERE(parametres, 1)))
        return false;
    parametres->R0_.CRC[correction] = {.date = DonneDateDuJour(), .heure = timeOfDay()};
    return written(SMODIFIER(parametres));
}

class LigneSalarie : public Fiche<F_CRC> {
public:
    explicit LigneSalarie(const OptionsFiche& options) : Fiche(options)
    {
        enum Fonction { Entree = 10, Sortie = 11 };
        onValidate(Entree, [this](FieldCall& call) {
            return yesIf(isInYear(typedDate(call)) &&
                         dateInOrder(typedDate(call), 0, fiche.RS_DateDSortie));
        });
        onValidate(Sortie, [this](FieldCall& call) {
            return yesIf(isInYear(typedDate(call)) &&
                         dateInOrder(typedDate(call), fiche.RS_DateDEntree));
        });
        whileSaving([] { return noteCorrection(DesSalaries); });
    }

private:
    // No date stands for the bound of the year.
    bool isInYear(DayNumber date) const
    {
        return date == 0 || (date >= fiche.RS_DebutPeriode && date <= fiche.RS_FinPeriode);
    }

    void recordLoaded() override { setSubtitle(fiche.SA_NomPatronymique); }

    void beforeWrite() override
    {
        fiche.RS_GenerationDate = fiche.RS_DateDEntree != 0 || fiche.RS_DateDSortie != 0;
        fiche.RS_DateDerniereModif = DonneDateDuJour();
        fiche.RS_HeureDerniereModif = timeOfDay();
    }
};

struct ListeLignesSalaries : ContexteListe {
    File<F_CRC> ligne = files().add<F_CRC>();

    explicit ListeLignesSalaries(ModeListe mode)
    {
        FSS_L_InitContexteListe({.fichier = ligne, .mode = mode});
        FSS_L_DeclareRecherche(ligne->SA_Matricule, ligne->SA_NomPatronymique);
        onListCommand(Commande::Modifier,
                      [] { ouvreFiche<LigneSalarie>(FicheSalarie, OptionsFiche{}); });
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, ligne, {.designation = ligne->SA_NomPatronymique});
        });
    }
};

class LigneEtablissement : public Fiche<F_CRC2> {
public:
    explicit LigneEtablissement(const OptionsFiche& options) : Fiche(options)
    {
        whileSaving([] { return noteCorrection(DesEtablissements); });
    }

private:
    void recordLoaded() override { setSubtitle(fiche.RE_RaisonSocial); }

    void beforeWrite() override
    {
        fiche.RE_Date_DerniereModif = DonneDateDuJour();
        fiche.RE_Heure_DerniereModif = timeOfDay();
    }
};

struct ListeLignesEtablissements : ContexteListe {
    File<F_CRC2> ligne = files().add<F_CRC2>();

    explicit ListeLignesEtablissements(ModeListe mode)
    {
        FSS_L_InitContexteListe({.fichier = ligne, .mode = mode});
        FSS_L_DeclareRecherche(ligne->ET_CodeEtab, ligne->RE_RaisonSocial);
        onListCommand(Commande::Modifier,
                      [] { ouvreFiche<LigneEtablissement>(FicheSite, OptionsFiche{}); });
    }
};

} // namespace

void CRC_L_Liste()
{
    EXECUTE2_OuvreListe<ListeLignesSalaries>(traitement, ListeSalaries, ModeListe::Gestion);
}

void CRC_L2_Liste()
{
    EXECUTE2_OuvreListe<ListeLignesEtablissements>(traitement, ListeEtablissements,
                                                   ModeListe::Gestion);
}

void declareCrcLineSamples()
{
    declareScreenSample(ListeSalaries, CRC_L_Liste);
    declareScreenSample(ListeEtablissements, CRC_L2_Liste);
    declareScreenSample(FicheSalarie, [] {
        ouvreFiche<LigneSalarie>(FicheSalarie, OptionsFiche{.mode = ModeFiche::Creation});
    });
    declareScreenSample(FicheSite, [] {
        ouvreFiche<LigneEtablissement>(FicheSite, OptionsFiche{.mode = ModeFiche::Creation});
    });
}

} // namespace ravo
