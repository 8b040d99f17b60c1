// The fields whose value is one code of a code table. A choice is validated as soon as it is made;
// while the stored value is not among the choices, none is current and the value is kept.
#pragma once

#include "toolkit/fields/choices/choices.h"
#include "toolkit/windows/field_control.h"

#include <cstdint>
#include <optional>
#include <set>

class QButtonGroup;
class QComboBox;
class QGridLayout;
class QLabel;
class QListWidget;

namespace ravo {

class TListChamps : public TEditChamps {
public:
    TListChamps(TMyMDIChild& ecran, const ScreenItem& item);

    void AfficheDonnee() override;
    bool TransferOut(const ValueRef& candidate) override;
    void FixeEtat(Answer state) override;

    const std::vector<Choice>& choices() const { return choices_; }
    int NombreElements() const { return int(choices_.size()); }

    // In the masks, bit n stands for value n. The choices always stay in the order of their values.
    void RetireCode(int value);
    void RetireCodes(std::uint32_t mask);
    void AjouteCodes(std::uint32_t mask);
    void AjouteTousCodes() { AjouteCodes(~0u); }
    // Nothing happens when the value is already offered.
    void AjouteCodeTexte(int value, const QString& text);

protected:
    void setChoices(std::vector<Choice> choices);

    virtual void showChoices() = 0;
    // Rows count from 0; -1 is none.
    virtual int Selection() const = 0;
    virtual void FixeSelection(int row) = 0;

private:
    std::optional<int> chosenValue() const;
    int rowOf(int value) const;

    std::vector<Choice> choices_;
};

class TCombo2 : public TListChamps {
public:
    TCombo2(TMyMDIChild& ecran, const ScreenItem& item);

protected:
    void showChoices() override;
    int Selection() const override;
    void FixeSelection(int row) override;

private:
    QComboBox* combo_;
};

// A combo whose rows are given by the screen; the value is the rank of the row, from 0.
class TComboSimple : public TCombo2 {
public:
    TComboSimple(TMyMDIChild& ecran, const ScreenItem& item);

    void FixeLignes(const QStringList& texts);
    void AjouteLigne(const QString& text) { AjouteCodeTexte(NombreElements(), text); }
    void Vide() { setChoices({}); }
};

// All the choices in view. A double click sends the field command 114.
class TListBoxChamps : public TListChamps {
public:
    TListBoxChamps(TMyMDIChild& ecran, const ScreenItem& item);

protected:
    void showChoices() override;
    int Selection() const override;
    void FixeSelection(int row) override;

private:
    QListWidget* list_;
};

// Radio buttons, as many on a line as ParLigne, or ";NL<n>;" in the table's title, says.
class TGroupEnum : public TListChamps {
public:
    TGroupEnum(TMyMDIChild& ecran, const ScreenItem& item);

    void PrendFocus() override;
    // A choice disabled here stays so when the whole group is enabled again.
    void FixeActivation(int value, bool enabled);

protected:
    void showChoices() override;
    int Selection() const override;
    void FixeSelection(int row) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void chooseNeighbour(int direction);

    QButtonGroup* group_;
    QGridLayout* grid_;
    std::set<int> greyed_;
};

// Only shows the picture of the value.
class TListChampsBitMap0 : public TEditChamps {
public:
    TListChampsBitMap0(TMyMDIChild& ecran, const ScreenItem& item);

    void AfficheDonnee() override;
    bool AccepteFocus() const override { return false; }

private:
    QLabel* picture_;
};

// For handlers, which know a field by its descriptor. They do nothing on any other kind of field.
void RetireCodes(const DescripteurChamp& champ, std::uint32_t mask);
void AjouteCodes(const DescripteurChamp& champ, std::uint32_t mask);
void ActiveChoixGroupe(const DescripteurChamp& champ, int value, bool enabled);
void FixeLignesCombo(const DescripteurChamp& champ, const QStringList& texts);

} // namespace ravo
