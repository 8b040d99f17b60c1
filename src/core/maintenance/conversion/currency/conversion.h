// The conversion itself: every amount that a company stores, file after file, in the five steps
// that its screen shows. Each step has a file of its own; currency_conversion.cpp has what
// surrounds them.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/tables/fee_amounts.h"
#include "core/forms/decimals.h"
#include "core/maintenance/conversion/currency/currency_conversion.h"
#include "core/maintenance/conversion/currency/money_marks.h"
#include "core/payroll/constants/period_totals.h"

#include <cmath>

namespace ravo::currency {

// Thrown by a pass: the transaction is then left without a commit.
struct Arret {
    ResultatConversion resultat;
};

constexpr int sansDecimale = 0, deuxDecimales = 2; // of what is not rounded as the user chose

// The kind of decimals of an item's element.
int genreDe(Element element);

class Conversion {
public:
    Conversion(const MonnaiesDeConversion& monnaies,
               const std::function<bool(const AvancementConversion&)>& avancement)
        : monnaies_(monnaies), avancement_(avancement)
    {
    }

    void B_EURO_ConvertitBase()
    {
        convertParametrage();
        convertFichiers();
        convertSalaries();
        convertBulletins();
        convertDeclarations();
    }

private:
    void convertParametrage();
    void convertFichiers();
    void convertSalaries();
    void convertBulletins();
    void convertDeclarations();

    // --- One amount: true when it has changed

    bool convert(Real& montant, int genre) const
    {
        const double before = montant;
        montant = monnaies_.converti(before, genre);
        return montant != before;
    }

    bool convert(Real4& montant, int genre) const
    {
        Real wide = montant.get();
        const bool converted = convert(wide, genre);
        if (converted)
            montant = float(wide);
        return converted;
    }

    bool convert(Operand& operande, int genre) const
    {
        Real value = operande.isCode() ? 0 : operande.value();
        const bool converted = convert(value, genre);
        if (converted)
            operande.setValue(value);
        return converted;
    }

    // An amount that somebody typed in a text field, with a comma or a point.
    template <std::size_t N>
    bool convert(ShortString<N>& champ, int genre) const
    {
        const QString before = champ.text();
        const bool comma = before.contains(u',');
        bool isNumber = false;
        Real value = QString(before).replace(u',', u'.').toDouble(&isNumber);
        if (!isNumber || !std::isfinite(value) || !convert(value, genre))
            return false;
        QString text = QString::number(value, 'f', SAISVARS_NbDecimales(genre));
        if (text.section(u'.', 0, 0).size() > int(N))
            throw Arret{{ResultatConversion::TexteTropLong, nomDuSalarie()}};
        text.truncate(N);
        if (text.endsWith(u'.'))
            text.chop(1);
        champ = comma ? text.replace(u'.', u',') : text;
        return true;
    }

    template <typename T, std::size_t N>
    bool convert(std::array<T, N>& champs, int genre) const
    {
        bool converted = false;
        for (T& champ : champs)
            converted |= convert(champ, genre);
        return converted;
    }

    template <typename... Champs>
    bool montants(int genre, Champs&... champs) const
    {
        return (int(convert(champs, genre)) | ...);
    }

    // --- Passes

    // Walks a file. `change` answers whether the record is to be written.
    template <DictionaryRecord R, typename Change>
    void pass(const Change& change)
    {
        commencePasse(0);
        parcourt<R>(change);
    }

    // The same for a file that goes with that of the pass.
    template <DictionaryRecord R, typename Change>
    void parcourt(const Change& change)
    {
        const QString title = QString::fromUtf8(R::table().title);
        const File<R> file = openFile<R>();
        if (!file)
            echoue(title);
        etat_.total += SFINFO(file).used;
        for (R& record : records(file, 1)) {
            if constexpr (requires { record.SA_Matricule; })
                matricule_ = record.SA_Matricule;
            if (change(record) && !written(SMODIFIER(file)))
                echoue(title);
            avance();
        }
    }

    void commencePasse(int total)
    {
        ++etat_.passe;
        etat_.faits = 0;
        etat_.total = total;
        display();
    }

    void avance()
    {
        ++etat_.faits;
        display();
    }

    void display() const
    {
        if (avancement_ && !avancement_(etat_))
            throw Arret{{ResultatConversion::Interrompue}};
    }

    void finEtape() { ++etat_.etapes; }

    [[noreturn]] static void echoue(const QString& quoi)
    {
        throw Arret{{ResultatConversion::Echec, quoi}};
    }
    QString nomDuSalarie() const;

    // --- Helpers of the steps

    // Of a field of the employee's record, if a marked constant reads it.
    template <typename Champ>
    bool champ(int predefinie, Champ& valeur, int genre = GenreDecimales::Constantes) const
    {
        return marques_.designe(predefinie) && convert(valeur, genre);
    }

    void convertDefauts(const CodeConstante& cumul);
    template <typename R>
    bool ventilation(R& part);
    template <typename R>
    bool honoraires(R& honoraire, Real& tva, int genre) const
    {
        bool converted = convert(tva, genre);
        for (Real R::*const montant : MontantsHonoraires<R>::montants)
            converted |= convert(honoraire.*montant, genre);
        return converted;
    }

    bool classification(TAffectation& poste) const;
    bool zonesLibres(F_RENSSAL& fiche) const;
    bool fichePersonnel(F_RENSSAL& fiche) const;

    template <typename OperandeDe>
    bool saisies(const F_RUB& rubrique, const OperandeDe& operandeDe) const;
    template <typename R>
    bool historique(R& bulletin, int rubrique);
    void convertModeles();
    void convertOpenBulletins();
    void lignes(SalarieEnPaie& salarie);
    void cumuls(SalarieEnPaie& salarie);

    const MonnaiesDeConversion& monnaies_;
    const std::function<bool(const AvancementConversion&)>& avancement_;
    AvancementConversion etat_;
    ShortString<10> matricule_; // of the last record that had one
    DonneesDePaie donnees_;
    const MarquesMonetaires marques_{donnees_};
};

} // namespace ravo::currency
