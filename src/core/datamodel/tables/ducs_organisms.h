// The organisations that contributions are declared to, by the two characters of a fund's
// organisation code. What a declaration says, and how its values are written, depends on their
// family.
#pragma once

#include "core/runtime/stored_types.h"

#include <QStringList>

namespace ravo {

struct F_DUCS1;
struct TEffectifsChomage;
struct TEffectifsContrats;

// A text, and the code that says what it is.
struct ValeurDUCS {
    int genre = 0;
    QString texte = {};
    bool operator==(const ValeurDUCS&) const = default;
};

struct TObjetDUCS {
    // 0 unless the code is exactly two digits.
    static int NumeroOrganisme(const QString& organisme);

    // The three families. A code may be in none.
    static bool EstURSSAF(const QString& organisme);
    static bool EstASSEDIC(const QString& organisme);
    static bool EstCaisse(const QString& organisme);
    static bool EstConnu(const QString& organisme)
    {
        return EstURSSAF(organisme) || EstASSEDIC(organisme) || EstCaisse(organisme);
    }
    static bool EstCode30a49(const QString& organisme);

    // 0 URSSAF, 1 unemployment insurance, 2 the others.
    static int GroupeOrganisme(const QString& organisme);
    // From 0 to 10.
    static int TypeOrganisme(const QString& organisme);

    // TA_MontantEDI of a declaration code.
    static int TypeMontantEDI(const QString& organisme, const QString& code);

    enum GenrePeriode { Mensuelle = 0, Trimestrielle = 1, Annuelle = 3, SansPeriode = 4 };
    static GenrePeriode DonneGenrePeriode(const F_DUCS1& entete);
    // 1 month, 2 quarter, 3 year; 0 when the family tells no period.
    static int NaturePeriode(const F_DUCS1& entete, const QString& organisme);
    static bool EstAnnuelleASSEDIC(const F_DUCS1& entete, const QString& organisme);
    // `pourAutrui`: an establishment deposits it for others.
    static int NatureDeclaration(const F_DUCS1& entete, const QString& organisme, bool pourAutrui);

    static int CodeMontantSigne(const QString& organisme, bool forfait, const QString& code,
                                double montant);
    static int CodeLigneSigne(const QString& organisme, bool forfait, int contenu, int masque,
                              bool regularisation, double montant);

    // Counters 3 to 28 of an annual declaration, men then women; 0 for any other.
    static int DonneEffectif(const TEffectifsChomage& chomage, const TEffectifsContrats& contrats,
                             int numero);
    static int IndexDepuisNumero(int numero);
    static int LimiteCode8(int defaut, int valeur);
    static int EstChoix2(int choix) { return choix == 2 ? 1 : 0; }

    // Dates are written "yyyymmdd".
    static ValeurDUCS FormatePeriodeDeclaration(const F_DUCS1& entete, const QString& organisme,
                                                DayNumber fin, DayNumber debut);
    static ValeurDUCS FormatePeriodeCaisse(const QString& organisme, DayNumber debut,
                                           DayNumber fin);
    static ValeurDUCS FormatePeriodeEditee(const F_DUCS1& entete, const QString& organisme);
    // Its qualifier, the date, and the code of its format.
    static QStringList FormateDateQualifiee(DayNumber date);
    static ValeurDUCS FormateDateOrganisme(const QString& organisme, DayNumber date, bool neant);
    // The day of the month; `genre` tells the reference day.
    static ValeurDUCS FormateDateASSEDIC(const QString& organisme, DayNumber date, int reference,
                                         bool neant);

    // Hundredths for the funds, whole units for the others.
    static qint64 MontantEDI(const QString& organisme, int decimales, double montant);
    static qint64 MontantEDIAvecSigne(const QString& organisme, int decimales,
                                      double regularisation, double acomptes);
    static qint64 MontantEDIPositif(const QString& organisme, int decimales, double montant);
    // Ten-thousandths.
    static qint64 TauxEDI(int decimales, double taux);

    // How a fund can be paid, as its declaration writes it: 20, 30, 031 or Z10.
    static QStringList TypesPaiement();
    static bool EstTypePaiement(const QString& typePaiement);
    // Which party of a payment its account belongs to: "BF" the fund, "OR" the establishment.
    static QString CodeModePaiement(const QString& organisme, const QString& typePaiement);
    struct Reference {
        QString code; // "PQ" or "CR"
        QString texte;
        bool operator==(const Reference&) const = default;
    };
    static Reference ReferencePaiement(const F_DUCS1& entete, const QString& organisme,
                                       const QString& typePaiement, const QString& siret);

    static constexpr QLatin1StringView Qualifiant25{"25"};
    static constexpr QLatin1StringView Qualifiant108{"108"};
    static constexpr QLatin1StringView Version100{"1.00"};
    static constexpr QLatin1StringView Version42{"4.2"};
    static constexpr QLatin1StringView Version20061{"2006.1"};
    static constexpr QLatin1StringView Zeros4{"0000"};
    static constexpr QLatin1StringView CodeCSC{"CSC"};
    static constexpr QLatin1StringView CodeGCO{"GCO"};
    static constexpr QLatin1StringView CodeAFN{"AFN"};
};

} // namespace ravo
