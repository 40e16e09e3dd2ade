#pragma once

#include "station/editors/objectcard/card_fields.h"

class ReferenceData;

/// A tab page of the object card. It shows the object that it was made from; its window title is the tab's label.
class CardPage : public QWidget {
public:
    /// Writes the page's fields into `object`, unless one of them is refused.
    virtual CardCheck Store(ObjectConfig& object) const = 0;
    virtual void Lock() { setEnabled(false); }

protected:
    explicit CardPage(const QString& label) { setWindowTitle(label); }
    /// Esc inside a page stops here: it would close the card and lose everything typed.
    void keyPressEvent(QKeyEvent* event) override;
};

/// The pages in tab order.
std::vector<CardPage*> MakeCardPages(const ObjectConfig& object, const ReferenceData& data, bool withFireMonitoring);
