// What a screen, a list column or a print mask says of one field: its type, its format, where its
// value lives and which handler looks after it.
#pragma once

#include "core/runtime/value_ref.h"

#include <QString>

#include <bitset>
#include <cstdint>
#include <functional>
#include <initializer_list>

namespace ravo {

class TEditChamps;

// The numbers are stored in print masks and selections.
enum class FieldKind : std::uint8_t {
    None = 0,      // invisible: only carries a handler
    FixedText = 1, // LG characters, filled with blanks
    Text = 2,      // short string
    Byte = 3,
    SmallInt = 4,
    Word = 5,
    LongInt = 6,
    Real48 = 7,
    Single = 8,
    Double = 9,
    Extended = 10,
    Boolean = 11,
    Enumeration = 12,
    Date = 13,
    Set = 14,
    List = 15, // list, tree or list-bound grid
    Button = 16,
    Batch = 19, // invisible: its handler runs a batch, one step for each event
    Password = 20,
    Path = 21,
    FixedMask = 23,
    Mask = 24,
    Constant = 25, // a number or the code of a payroll constant
    NetworkWait = 26,
    Chart = 27,
    Radio = 28,
    SetMember = 29, // check box on one bit of a set
    Time = 30,
    Grid = 31,
    WordProcessor = 33,
    Picture = 34,
    Multimedia = 35,
    FormDesigner = 36,
    Preview = 38,
    Memo = 40,
    RichText = 41,
    EMail = 42,
    Url = 43,
    ExplorerBar = 44,
    Browser = 45,
};
constexpr int fieldKindCount = 48;

// Bits of DescripteurChamp::EtatChamp.
namespace FieldFlag {
constexpr std::uint8_t Input = 0x01;  // the user may type in it
constexpr std::uint8_t InList = 0x02; // column of list NoListe
constexpr std::uint8_t Enabled = 0x04;
constexpr std::uint8_t Flat = 0x08;
constexpr std::uint8_t Grid = 0x10;       // a list shown as a grid
constexpr std::uint8_t StaticText = 0x20; // without Input: plain text with no box around it
} // namespace FieldFlag

// Values of DescripteurChamp::Cadrage.
constexpr int cadrageGauche = 1;
constexpr int cadrageCentre = 2;
constexpr int cadrageDroite = 3;

struct DescripteurChamp {
    int colonne = 0; // character column in a print mask; the width of a list column
    int ligne = 0;
    int LG = 0;      // length in characters
    int Famille = 0; // the field shows only while the screen's mode set holds this number
    QString Code;    // two characters
    int Help = 0;
    std::uint8_t EtatChamp = FieldFlag::Input | FieldFlag::Enabled;
    FieldKind TypeChamp = FieldKind::Text;

    // Type parameters: each type reads its own and ignores the others.
    int CarPermis = 0;
    int FctPermis = 0;
    int CrAuto = 0;
    int NoListe = 0;
    int CurseurFin = 0;
    int MinMaj = 0;
    int Cadrage = 0;
    int Decimales = 0; // a decimal kind, not a count
    int Signe = 0;
    int Millier = 0;
    int CodeMulti = 0; // code table
    int FinFen = 0;
    int GereEcran = 0;
    int NbOctets = 0;
    int FormatA = 0;
    int FormatS = 0;
    int CodeListe = 0;
    int Fichier = 0;
    int FctVide = 0;
    int EcranVide = 0;
    int Ttype = 0;
    int Ecran = 0;
    int FctAppel = 0;
    int Message = 0; // the command of a button
    int CarAppel = 0;
    int Curseur = 0;
    int Numero = 0; // mask slot
    int Rapide = 0;
    int Division = 0;
    int Affichage = 0;
    int Delai = 0;
    int Valeur = 0;

    int CodeFile = 0;  // binding group
    int CodeChamp = 0; // number within the group
    QString NomDonnee; // or the name of the value: see forms/named_values.h
    ValueRef donnee;   // the stored value, set by the binder
    int NoFonction = 0;
    TEditChamps* controle = nullptr; // none in print masks

    bool asksForValue() const { return CodeFile != 0 || !NomDonnee.isEmpty(); }
    bool has(std::uint8_t flag) const { return (EtatChamp & flag) != 0; }
    void set(std::uint8_t flag, bool on) { EtatChamp = on ? EtatChamp | flag : EtatChamp & ~flag; }
};

// Finds the value of a field, by its (CodeFile, CodeChamp) or its name; an empty reference when it
// knows none.
using FieldBinder = std::function<ValueRef(const DescripteurChamp&)>;

// The families of fields that a screen shows.
class JeuModes {
public:
    JeuModes() = default;
    JeuModes(std::initializer_list<int> familles)
    {
        for (const int famille : familles)
            add(famille);
    }

    void add(int famille) { bits_.set(static_cast<std::uint8_t>(famille)); }
    void remove(int famille) { bits_.reset(static_cast<std::uint8_t>(famille)); }
    bool contains(int famille) const { return bits_.test(static_cast<std::uint8_t>(famille)); }

    JeuModes& operator|=(const JeuModes& other)
    {
        bits_ |= other.bits_;
        return *this;
    }
    bool operator==(const JeuModes&) const = default;

private:
    std::bitset<256> bits_;
};

} // namespace ravo
