// The lists of codes that a company keeps, by the type byte of their records.
#pragma once

namespace ravo {

// F_TAB
namespace TypeTable {
enum : int {
    MotifAbsence,
    MotifDepart,
    NatureContrat,
    TypeEntree,
    Nationalite,
    Langue,
    CodeDUCS,
    ConditionTravailIrcantec,
    FonctionIrcantec,
    RuptureDUCS,
    Commentaire = 10,
    ActionAlerte,
    CodeCerfa,
    FonctionEntreprise,
    EmploiInsee,
    Pays,
    RegimeBase,
    StatutProfessionnel,
    PeriodeTravailBTP,
    QualificationBTP,
    OrganismeDestinataire = 20,
    BaseBruteSpecifique,
    SommesIsolees,
    Exoneration,
    BaseBrutePlafonnee,
    Metier,
    MotifPeriode,
    CodeCSC,
    CodeUrssaf,
    FormeJuridique,
    NiveauFormation = 30,
    Classification,
    RegimeChomage,
    BaseContratSocial,
};
} // namespace TypeTable

// F_TABGRH
namespace TypeTableGRH {
enum : int {
    TypeDePret,
    Palier,
    Bareme,
    AffectationBareme,
    ObjetDuPret,
    MotifArretPret,
    EtablissementPreteur,
    Garantie,
    Domaine = 9,
    Theme,
    ActionFormation,
    Objectif,
    TypeConvention,
    TypeAction,
    TypeFinancement,
    PremierCritereEvaluation = 17,
    DernierCritereEvaluation = 21,
    CadreFonctionnement,
    OrganismeFinancement,
    RegroupementNatures,
    NatureCout,
    StatutSouhait,
    MotifRefusReport,
};
} // namespace TypeTableGRH

} // namespace ravo
