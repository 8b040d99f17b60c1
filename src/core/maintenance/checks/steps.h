// The 22 steps of the coherence check, and what they share.
#pragma once

#include "core/maintenance/checks/coherence_check.h"
#include "core/maintenance/checks/error_list.h"
#include "core/maintenance/checks/known_codes.h"
#include "core/payroll/constants/formulas.h"

namespace ravo {

struct F_RENSSAL;
struct F_VAN;

// What is wrong, by the number of its text: CS601 for 1. Some serve two steps.
namespace Incoherence {
enum : int {
    ConventionInconnue = 1,
    CaisseInconnue = 2,
    RubriqueInconnue = 3,
    ConstanteInconnue = 4,
    CodeReserve = 5,
    SansFicheDePersonnel = 14,
    SansSalarie = 15,
    PremierEcart = 16, // to 31: between the two records of an employee
    NumeroDifferent = 31,
    EtablissementInconnu = 32,
    CompteAuxiliaireInconnu = 33,
    NationaliteInconnue = 34,
    MotifDepartInconnu = 35,
    TypeEntreeInconnu = 36,
    MotifArretInconnu = 37,
    ClotureDansUnMoisOuvert = 38,
    PremiereOrganisation = 39, // to 42
    NatureOuEtablissementInconnu = 43,
    ModeleInconnu = 45,
    PremierCompteDeFiches = 46, // to 49
    SalarieInconnu = 50,
    CompteGeneralInconnu = 55,
    CompteNonCollectif = 56,
    CompteNonVentilable = 58,
    SectionInconnue = 65,
    PieceNonModele = 66,
    JournalInconnu = 67,
    PieceInconnue = 68,
    EcritureInconnue = 74,
    NumeroDUnAutre = 79,
    RubriqueNiBrutNiNet = 81,
    SansAffectation = 82,
    RubriqueSansCotisation = 86,
    SansEtablissement = 99,
    BulletinVide = 100,
    BulletinIllisible,
    ModeleVide = 103,
    ModeleIllisible,
    FichierIncomplet = 105,
    CorrectionRefusee = 106,
};
} // namespace Incoherence

class Coherence {
public:
    Coherence(ListeDErreurs& liste, const SuiviCoherence& avance) : liste_(liste), avance_(avance)
    {
    }

    // False when the user gives up.
    bool execute(int etape);

private:
    // company_steps.cpp
    void etablissements();
    void constantes();
    void rubriquesSommees(const F_CST& constante);
    void rubriques();
    // employee_steps.cpp
    void salaries();
    void fichesDePersonnel();
    template <DictionaryRecord R>
    void fichesAnnexes();
    void historiquesAdministratifs();
    // line_steps.cpp
    void lignesDeBulletins();
    void lignesDeModeles();
    // history_steps.cpp
    void historiqueDesBruts();
    void historiqueDesCotisations();
    void historiqueDesConstantes();
    void historiqueDesAffectations();
    // accounting_steps.cpp
    void comptesAuxiliaires();
    void ventilations();
    void pieces();
    void ecritures();
    void montants();
    void analytiques();

    // Calls `examine` on each record of a file, in the order of index 1.
    template <DictionaryRecord R, typename Examen>
    void parcourt(const Examen& examine)
    {
        const File<R> file = openFile<R>();
        parcourt(file, R::table().number(), [&] { examine(file); });
    }
    void parcourt(const RecordFile& file, int genre, const std::function<void()>& examine);

    // About the current record. `premier` says which it is; without a code, position() does.
    void erreur(int code, const QString& premier, const QString& second = {})
    {
        liste_.COHERENT_EcritLigneErreur(code, genre_, premier, second);
    }
    // The number of its record in two halves, the low one first.
    QString position() const;

    // True when a code that holds only blanks was emptied.
    static bool emptyCodesBlancs(std::initializer_list<ShortString<10>*> codes);
    // Applies `reparation` to the current record, once it is locked and read again, if it still
    // answers that it changes something.
    template <DictionaryRecord R>
    void repare(const File<R>& file, const QString& premier,
                const std::function<bool(R&)>& reparation)
    {
        R essai = *file;
        if (!reparation(essai))
            return;
        const RecordLock verrou(file);
        if (!verrou || (reparation(*file) && !written(SMODIFIER(file))))
            erreur(Incoherence::CorrectionRefusee, premier);
    }

    void constante(const Operand& element, const QString& premier);
    void salarieDeLaFiche(const ShortString<10>& matricule);
    void ecarts(const F_SAL& salarie, const F_RENSSAL& fiche, int etatDePaie,
                const QString& matricule);
    void references(const F_RENSSAL& fiche);
    template <DictionaryRecord R>
    void compteDeFiches(int code, const ShortString<10>& matricule, int attendues);
    template <DictionaryRecord Brut, DictionaryRecord Cotisation, typename Lignes>
    void lignes(Lignes& lignes, int cle, const QString& premier, int vide);
    void salarieDeLaLigne(const ShortString<10>& matricule, int numero);
    void rubriqueDeLaLigne(int numero, std::initializer_list<TypeRubrique> types, int refus);
    void affectationDeLaLigne(const ShortString<10>& matricule, int numero, int code, Day date,
                              int typeDeBulletin);
    void journal(const ShortString<3>& code);
    void compteGeneral(const ShortString<13>& code);
    void ecriture(int lien, int ligne);
    bool sectionExiste(const F_VAN& part);

    ListeDErreurs& liste_;
    const SuiviCoherence& avance_;
    CodesConnus codes_;
    QString titre_;
    int genre_ = 0;
    RecordFile parcouru_;
    bool arrete_ = false;
    bool echecSignale_ = false;
};

} // namespace ravo
