// The identity of a company: name, address, legal identifiers, contacts, password.
#pragma once

#include "core/datamodel/company/parameter_record.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/runtime/value_ref.h"

#include <optional>

namespace ravo {

inline constexpr char codeEtablissementPrincipal[] = "   1";

struct F_ETA;
// What every new establishment starts with.
void setDefautsEtablissement(F_ETA& etablissement);

class Class_PSC : public ParameterRecord<F_PSC> {
public:
    // `base` must outlive the object; null is the open company.
    explicit Class_PSC(const TDescripteurBase* base = nullptr);

    // The mailing of payslips (PS_EnvoiBull_*) is not held: it is written through the file.
    void CopieVersEnregistrement(F_PSC& record) const override;
    // Copies everything but the first name and title of the DUCS contact.
    void Assigne(const Class_PSC& other);

    // A new company: a blank record first, then its name, password and main establishment.
    [[nodiscard]] bool MarqueInfosGenerales();
    [[nodiscard]] bool InitialiseNouvelleSociete(const QString& raison,
                                                 const QString& motPasse = {});
    [[nodiscard]] bool ReinitialiseIdentifiantDossier();

    // Only a hash of the password is stored, in a record of its own; PS_MotPasse stays blank.
    bool hasPassword() const;
    // A company with no password accepts any. The one accepted is kept, in memory only, for the
    // libraries that open the company by themselves: DonneMotPasse() answers it.
    bool checkPassword(const QString& motPasse);
    QString DonneMotPasse() const { return acceptedPassword_; }
    // Takes effect at once. An empty password removes it.
    [[nodiscard]] bool FixeMotPasse(const QString& motPasse);

    // The field that screens and reports know by this number. An unknown number has no answer and
    // goes to the caller's fallback.
    std::optional<ValueRef> ChampParNumero(int numero);

    void FixeRaisonSociale(const QString& raison) { FixeRaison(raison); }

    // clang-format off
    RAVO_PARAMETER(Societe, PS_Societe)
    RAVO_PARAMETER(Raison, PS_Raison)
    RAVO_PARAMETER(Adr, PS_Adr)
    RAVO_PARAMETER(FormeJuridique, PS_FormeJuridique)
    RAVO_PARAMETER(Siret, PS_Siret)
    RAVO_PARAMETER(Ape, PS_Ape)
    RAVO_PARAMETER(EtablissementPrincipal, ET_Etablissement)
    RAVO_PARAMETER(NoVersion, PS_NoVersion)
    RAVO_PARAMETER(Capital, PS_Capital)
    RAVO_PARAMETER(FlagInfosGenerales, ZR_PS_FlagInfosGenerales)
    RAVO_PARAMETER(Confidentialite, PS_Confidentialite)
    RAVO_PARAMETER(Effectif3112, PS_Effectif3112)
    RAVO_PARAMETER(Responsable, PS_Responsable)
    RAVO_PARAMETER(Telephone, PS_Telephone)
    RAVO_PARAMETER(ResponsableDUCS1, PS_ResponsableDUCS1)
    RAVO_PARAMETER(ResponsableDUCS2, PS_ResponsableDUCS2)
    RAVO_PARAMETER(TelephoneDUCS, PS_TelephoneDUCS)
    RAVO_PARAMETER(FaxDUCS, PS_FaxDUCS)
    RAVO_PARAMETER(CodeInseeCommune, PS_CodeInseeCommune)
    RAVO_PARAMETER(SiretDUCS, PS_SiretDUCS)
    RAVO_PARAMETER(MotPasseObligatoire, PS_MotPasseObligatoire)
    RAVO_PARAMETER(NumeroIdentification, PS_NumeroIdentification)
    RAVO_PARAMETER(NomResponsable, PS_NomResponsable)
    RAVO_PARAMETER(QualiteResponsable, PS_QualiteResponsable)
    RAVO_PARAMETER(CodePays, PS_CodePays)
    RAVO_PARAMETER(CodeClient, PS_CodeClient)
    RAVO_PARAMETER(Mel, PS_Mel)
    RAVO_PARAMETER(PrenomResponsableDUCS, PS_PrenomResponsableDUCS)
    RAVO_PARAMETER(CiviliteResponsableDUCS, PS_CiviliteResponsableDUCS)
    // clang-format on

private:
    bool writeMainEstablishment() const;

    QString acceptedPassword_;
};

} // namespace ravo
