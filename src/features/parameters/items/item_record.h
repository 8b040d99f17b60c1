// The record screen of a payroll item. item_record.cpp has its life and its saving,
// item_calculation_fields.cpp its formula and elements, item_declaration_fields.cpp its totals and
// declarations, item_models.cpp the payslip models that hold it.
#pragma once

#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/formulas.h"
#include "toolkit/screens/standard/record_context.h"

#include <map>
#include <set>

namespace ravo {

class TMyMDIChild;

class FicheRubrique : public Fiche<F_RUB> {
public:
    static constexpr int numeroEcran = 282;

    struct Ouverture {
        bool surCumuls = false;
        bool parametrage = false;
        int codePropose = 0;
    };

    // Null when the user gave up waiting for the processings that it conflicts with.
    static std::shared_ptr<FicheRubrique> create(OptionsFiche options, const Ouverture& ouverture);
    FicheRubrique(const OptionsFiche& options, const Ouverture& ouverture);

    void init() override;
    void release() override;

    // Of the last item written; 0 when none was.
    int codeEcrit = 0;

private:
    static constexpr int nbElements = int(Element::BaseCotisation) + 1;

    struct GrilleTotaux {
        std::vector<TotalRubrique> lignes;
        TotalRubrique ligne;
        bool ajoute = false;
        bool retranche = false;
    };

    void newRecord() override;
    void recordLoaded() override;
    void showRecord() override;
    bool otherChanges() override { return modelesChanges(); }
    void beforeWrite() override;

    TMyMDIChild& fenetre() const;
    bool isCotisation() const { return fiche.RU_type == RubriqueCotisation; }
    void declareGeneralFields();
    void declareCommands();
    void activateOnglets();
    Answer takeCode(FieldCall& call);
    int ordreDeSonCode() const;
    Answer takeType(FieldCall& call);
    Answer takeFund(FieldCall& call);
    Answer takeDucsCode(FieldCall& call);
    Check check(CommandCall& call);
    bool confirmeEnregistrement();
    bool confirmeCaisse();
    bool confirmeSansCaisse() const;
    bool confirmeBase() const;
    bool confirmeBases() const;
    bool confirmeOrdre() const;
    void completeCopie();
    void completeCreation();
    bool writeRemplacante();
    bool writeDependances();

    void declareCalculationFields();
    void proposeFormule();
    void setFormule(int formule);
    void readIndicateurs();
    Answer elementField(FieldCall& call, Element element);

    void declareTotals(GrilleTotaux& grille, int liste, int groupe, int champ);
    void declareDeclarationFields();
    void declareTypeCode(const FieldKey& champ, const QString& libelle, int table,
                         std::initializer_list<int> bits);
    void readTotaux();

    void declareModels();
    bool modelesChanges() const { return modeles_ != modelesLus_; }
    void addModeles();
    void removeModeles();

    Ouverture ouverture_;
    std::array<Reservation, 3> reservations_;
    int source_ = 0; // the item being copied
    bool formuleChoisie_ = false;
    bool desactivee_ = false;
    bool aRecalculer_ = false;
    bool dansUnBulletinClos_ = false;
    F_RUB lue_;
    std::optional<F_RUB> remplacante_; // takes the place of this one from this month on
    int prendSesSommes_ = 0;           // the item whose sums the new one joins
    bool prendSesEcritures_ = false;   // and the accounting lines of its source
    bool remplaceSaSource_ = false;    // so also those of its bases

    std::array<bool, nbElements> importable_{};
    std::array<QString, nbElements> intitules_;
    QString nomCaisse_;
    QString nomContrat_;
    std::map<QString, QString> libelles_; // of the declared types
    Byte bulletinsAutorises_ = 0;
    Byte parts_ = 0;
    bool pageCotisation_ = false;
    GrilleTotaux cumuls_;
    GrilleTotaux declares_;

    std::set<int> modeles_;
    std::set<int> modelesLus_;
};

} // namespace ravo
