// The base of every screen's own class: its values, its files and its handlers (docs/screens.md).
//
// The constructor opens files, binds values and declares handlers; the destructor undoes what
// needs it. init() and done() are only for what must happen each time the screen comes to the
// front and leaves it.
#pragma once

#include "core/database/file_set.h"
#include "core/forms/named_values.h"
#include "core/forms/screen.h"

#include <map>

namespace ravo {

class ContexteEcran : public FileOwner {
public:
    ContexteEcran();
    ~ContexteEcran() override;

    // The context of the screen that was running when this one was made.
    ContexteEcran* parent() const { return dynamic_cast<ContexteEcran*>(parentOwner()); }
    // The screen that shows this context, from init() on.
    TMDIChildDeBase& ecran() const { return *ecran_; }
    bool isOpen() const { return ecran_ != nullptr; }

    // Gives the fields that say Donnee="name", and {name} in a mask, this value.
    void bind(const QString& name, ValueRef value) { names_.bind(name, value); }
    // Gives the fields "F_X.field", or "name.field", those of this record. Not needed for a company
    // file of the context, nor for the record that it edits.
    template <DictionaryRecord R>
    void bindRecord(R& record, const QString& name = {})
    {
        names_.bindRecord(record, name);
    }

    // Gives the fields (group, number) this value.
    void bind(int group, int number, ValueRef value);
    // Gives a whole group to a numbering: bindGroup(62, [this](int n) { return CST_ResoutChamp(r,
    // n); }).
    void bindGroup(int group, std::function<ValueRef(int number)> numbering);

    // The handler of the fields that show a value, or that have a number: see FieldKey.
    void onField(const FieldKey& key, FieldHandler handler);
    void onField(const FieldKey& key, FieldEvents events);
    void onValidate(const FieldKey& key, FieldHandler validate);
    // The usual one-line handlers. A change of these fields redisplays the screen.
    void enabledIf(const FieldKey& key, std::function<bool()> condition);
    void visibleIf(const FieldKey& key, std::function<bool()> condition);
    // The handler of the screens whose ExitEcran is `number`.
    void onRequest(int number, ScreenHandler handler);

    // Where those declarations go: to the screen during its init, which forgets them at the next
    // one, otherwise to the context for its whole life.
    HandlerTable& handlers();
    const HandlerTable& ownHandlers() const { return handlers_; }

    // Runs when the screen is destroyed, the last registered first.
    void atRelease(std::function<void()> action);

    // --- Called by the screen window

    // After the controls exist, then each time a workspace screen becomes the active one.
    virtual void init() {}
    // Each time it stops being the active one, and before it is destroyed.
    virtual void done() {}
    // Once, when the screen is destroyed. An override ends by calling this one.
    virtual void release();
    // True before a modal screen or a box opens over this one, false when it has closed.
    virtual void suspend(bool /*suspended*/) {}
    virtual bool tabShown(int /*control*/, int /*index*/) { return true; }
    // A named field that the standard binder also knows by numbers gets them, for its handlers.
    void giveNumbers(DescripteurChamp& champ) const;
    // What bind() and its kin declared, else what the standard binder knows.
    virtual ValueRef resolve(const DescripteurChamp& champ);

    // Invisible fields that every screen showing this context gets without naming them.
    const std::vector<DescripteurChamp>& attachedFields() const { return attachedFields_; }
    void attachTo(TMDIChildDeBase* ecran) { ecran_ = ecran; }

protected:
    void attachField(FieldKind type, int noFonction);

private:
    TMDIChildDeBase* ecran_ = nullptr;
    HandlerTable handlers_;
    NamedValues names_;
    std::map<std::pair<int, int>, ValueRef> values_;
    std::map<int, std::function<ValueRef(int)>> groups_;
    std::vector<DescripteurChamp> attachedFields_;
    std::vector<std::function<void()>> releaseActions_;
};

// The binder of the payroll files' record groups, which lives above this folder.
using StandardBinder = std::function<ValueRef(ContexteEcran&, const DescripteurChamp&)>;
using StandardNumbers = std::function<void(const ContexteEcran&, DescripteurChamp&)>;
void setStandardBinder(StandardBinder binder, StandardNumbers numbers = {});

} // namespace ravo
