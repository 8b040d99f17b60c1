// What the designer's dialogs share: lengths typed in tenths of a millimetre, and numbers with
// bounds that keep the dialog open.
#pragma once

#include "core/printing/form/form.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace designer_screen {
constexpr int Window = 7400, Object = 7401, Column = 7402, CellKind = 7403, Page = 7404;
constexpr int Band = 7405, Space = 7406, Repetition = 7407, ObjectList = 7408, Rank = 7409;
constexpr int Variable = 7410, VariableFormat = 7411, Export = 7412, Confirmation = 7413;
} // namespace designer_screen

// By FormObject::Side.
inline constexpr std::array SideNames{"left", "right", "top", "bottom"};

// A length that is not typed over keeps its twips.
struct TypedLength {
    static constexpr int Longest = 2970;

    TypedLength(int twips = 0) : tenths(tenthsOfTwips(twips)), first(twips) {}
    int twips() const { return tenths == tenthsOfTwips(first) ? first : twipsOfTenths(tenths); }

    int tenths;
    int first;
};

template <std::size_t N>
ShortString<N> typedText(const QByteArray& bytes)
{
    ShortString<N> text;
    text.assignBytes({bytes.constData(), std::size_t(bytes.size())});
    return text;
}

template <std::size_t N>
QByteArray storedText(const ShortString<N>& text)
{
    return {text.bytes().data(), qsizetype(text.size())};
}

class DesignerDialog : public ContexteStandard {
public:
    DesignerDialog();

    // In place of the title of the screen's file.
    QString title;

    void init() override;

    void bindNumber(const QString& name, int& value, int lowest, int highest);
    void bindLength(const QString& name, TypedLength& length, int highest = TypedLength::Longest);

protected:
    // Runs on OK, once the numbers are within their bounds. False keeps the dialog open.
    virtual bool accept() { return true; }
    // False after a message. A number that was not changed is never refused.
    bool withinBounds();
    // A button after which the dialog stays, and is shown again.
    void onButton(int command, const std::function<void()>& action);

private:
    struct Bounded {
        QString name;
        const int* value;
        int first, lowest, highest;
    };
    std::vector<Bounded> bounded_;
};

// Whether OK closed it.
bool runDialog(int screen, std::shared_ptr<DesignerDialog> dialog, const JeuModes& modes = {0, 1});

// The caption of a dialog about one object: then come its number and its text.
QString numberedTitle(const QString& caption, int number, const FormObject& object);

} // namespace ravo
