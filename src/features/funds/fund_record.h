// The record screen of a fund. fund_record.cpp has its fields, fund_saving.cpp its checks and what
// follows a write, fund_codes.cpp its DUCS codes and their form.
#pragma once

#include "core/datamodel/records/F_KES.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/employees/bank_details.h"
#include "toolkit/common/standard_plan.h"
#include "toolkit/screens/standard/record_context.h"

#include <map>

namespace ravo {

class FicheCaisse : public Fiche<F_KES> {
public:
    enum SousEcran {
        FormatDesCodes = 714,
        Echeances = 732,
        Edi = 1246,
        Compte = 1258,
        MiseAJour = 1340
    };
    static constexpr std::array sousEcrans{FormatDesCodes, Echeances, Edi, Compte, MiseAJour};

    explicit FicheCaisse(const OptionsFiche& options, bool parametrage = false,
                         int codePropose = 0);

    void release() override;

    // Of the last fund written; 0 when none was.
    int codeEcrit = 0;

private:
    // Bits of TypeSpecifique.
    static constexpr Byte SansMontants = 1;
    static constexpr Byte Specifique = 2;

    void newRecord() override;
    void recordLoaded() override;
    void showRecord() override;

    void declareGeneralFields();
    void declareDucsFields();
    void declareBankFields();
    void declareTableCode(const FieldKey& champ, const QString& nom);
    bool sousEcran(int numero);
    bool modifiable();
    bool requireCode() const;
    bool versionDucs() const { return fiche.KE_DucsV2.Version != 0; }
    bool paiementParBanque() const;
    double totalDesParts() const;
    Answer takeContact(FieldCall& call);
    Answer takeVersion(FieldCall& call);
    Answer takeBank(FieldCall& call);

    void declareSaving();
    bool confirmeEnregistrement();
    bool partsAcceptees() const;
    void askForUpdate();
    void beforeWrite() override;
    bool writeDependances();
    void apresEnregistrement();

    void declareCodes();
    Answer takeForme(FieldCall& call);
    void askCopieDesCodes();
    void copyAllCodes();
    void manageCodes(int type);
    void changeFormat();

    TIBANClass compte_{fiche.KE_.RIB_, fiche.KE_CFONB_};
    bool parametrage_;
    int codePropose_;
    int source_ = 0;     // the fund being copied
    int provisoire_ = 0; // the code of a creation that may already have records hanging on it
    bool copieDemandee_ = false;
    bool codesExistants_ = false;
    bool formatChange_ = false;
    QString regroupement_;
    std::map<QString, QString> libelles_; // of the codes of a table
    std::array<QString, 3> banques_;

    EnsembleMarques etablissementsExclus_;
    QStringList gardees_; // by the establishments that have corrected their copy
    QStringList aMettreAJour_;
    F_KES avant_; // as it was stored when it is saved
    bool imprimeListe_ = true;
    std::optional<Reservation> reservation_;
};

// Of the main establishment's bank of that number; empty when it has none.
QString nomDeLaBanque(int numero);

// The establishments whose copy of the fund was just brought up to date.
void printUpdatedEtablissements(const F_KES& caisse, const QStringList& etablissements);

} // namespace ravo
