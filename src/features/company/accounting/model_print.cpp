// Prints the models of the entries of a range of journals, with all that their lines hold.
#include "features/company/accounting/accounting.h"

#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/employees/criteria.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/range_print.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int traitement = 174;
constexpr int ecranEdition = 435;
constexpr int masqueModeles = 6;
constexpr int tableDesCriteres = 38;
constexpr int tableDesModes = 5615;
constexpr int tableDesElements = 5610;
enum Bloc { Piece = 1, Ligne, Detail };

struct Rang {
    int bloc = 0;
    QString code = {};
    QString intitule = {};
    QString libelle = {};
    QString sens = {};
};

class EditionModeles : public EditionIntervalle {
public:
    EditionModeles()
    {
        std::vector<Borne> codes;
        for (const F_JNL& journal : records(journaux_, 1))
            codes.push_back({journal.JL_Code, journal.JL_Intitule});
        declareRange(codes, [](QString& code, const QString&) { return ChoisitJournal(code); });
        bind("code", rang_.code);
        bind("intitule", rang_.intitule);
        bind("libelle", rang_.libelle);
        bind("sens", rang_.sens);
        onLevel(0, lectureDuTableau(rangs_, [this](const Rang& rang) { rang_ = rang; }),
                [this] { return Blocs{rang_.bloc}; });
    }

private:
    bool composeRangs() override
    {
        setMasque(tableDesMasques, masqueDEdition(masqueModeles, export_));
        rangs_.clear();
        FileOwner apart;
        for (const PieceEcriture& modele : lisModeles(apart.files())) {
            if (!inRange(modele.piece.JL_Journal))
                continue;
            rangs_.push_back({Piece, modele.piece.JL_Journal,
                              libelleCode(NatureCode::Journal, modele.piece.JL_Journal),
                              modele.piece.PC_Libelle});
            for (const LigneEcriture& ligne : modele.lignes)
                addLine(ligne);
        }
        return !rangs_.empty() || nothingToPrint();
    }

    void addLine(const LigneEcriture& ligne)
    {
        const F_ECR& ecriture = ligne.ecriture;
        rangs_.push_back({Ligne, ecriture.EG_CompteGeneral,
                          ecriture.CX_Compte.isEmpty()
                              ? libelleCode(NatureCode::CompteGeneral, ecriture.EG_CompteGeneral)
                              : ecriture.CX_Compte + "  " +
                                    libelleCode(NatureCode::CompteAuxiliaire, ecriture.CX_Compte),
                          ecriture.EG_Libelle, ecriture.EG_Sens ? "C" : "D"});
        for (const Critere& critere : criteresDe(ligne.selection)) {
            const QString bounds =
                critere.BorneInf.isEmpty()
                    ? QString()
                    : QString("%1 - %2").arg(critere.BorneInf.text(), critere.BorneSup.text());
            if (critere.No != GenreCritere::Matricule || !critere.Rupture || !bounds.isEmpty())
                add(LibelleCodeTable(tableDesCriteres, critere.No + 1), bounds,
                    critere.Rupture ? QString() : programText(u"CPTDET"));
        }
        if (ecriture.ZR_EG_IndiceAnalytique) {
            add(programText(u"CPTVEN"),
                LibelleCodeTable(tableDesModes, ligne.selection.SE_Ventilation + 1), axesOf(ligne));
            for (const F_ANA& part : ligne.analytiques)
                add(part.CA_Compte, libelleCode(NatureCode::CompteAnalytique, part.CA_Compte),
                    QString("%L1 %").arg(double(part.ZR_EA_TauxMontant), 0, 'f', 3));
        }
        for (const F_MOD& montant : ligne.elements())
            add(QString("%1 %2").arg(montant.MO_Ajout ? "+" : "-", montant.MO_CodeElement.text()),
                intituleDeLElement(montant),
                LibelleCodeTable(tableDesElements, montant.MO_TypeElement + 1));
        for (const F_MOD& cle : ligne.cle())
            add(cle.MO_CodeElement, intituleDeLElement(cle), programText(u"CPTCLE"));
    }

    void add(const QString& code, const QString& intitule, const QString& libelle)
    {
        rangs_.push_back({Detail, code, intitule, libelle});
    }

    static QString axesOf(const LigneEcriture& ligne)
    {
        QStringList axes;
        for (int axe = 0; axe <= dernierAxe; ++axe) {
            if (ligne.selection.SE_Axes.test(axe))
                axes << QString::number(axe);
        }
        return programText(u"CPTAXE").arg(axes.join(", "));
    }

    File<F_JNL> journaux_ = files().add<F_JNL>();
    std::vector<Rang> rangs_;
    Rang rang_;
};

void editModeles()
{
    OuvreEcran(ecranEdition, std::make_shared<EditionModeles>());
}

} // namespace

void registerModelPrint()
{
    registerCommand({.numero = traitement, .run = editModeles, .droit = traitement * 100});
    declareScreenSample(ecranEdition, editModeles);
}

} // namespace ravo
