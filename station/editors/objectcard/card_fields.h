#pragma once

#include "station/objects/record/object_config.h"
#include "station/widgets/form_kit.h"

/// Why a card cannot be stored, and the control to mend.
struct CardRefusal {
    QWidget* field;
    QString text;
};
using CardCheck = std::optional<CardRefusal>;

/// Check boxes that each stand for one of an object's options.
class OptionBoxes {
public:
    explicit OptionBoxes(const ObjectConfig& object) : m_shown(object.m_dwdObjFlags) {}

    QCheckBox* Make(ObjectOption option, const QString& name, const QString& caption)
    {
        return m_boxes.emplace_back(option, MakeCheck(name, caption, m_shown.testFlag(option))).second;
    }

    void Store(ObjectConfig& object) const
    {
        for (const auto& [option, box] : m_boxes)
            object.Set(option, box->isChecked());
    }

private:
    ObjectOptions m_shown;
    std::vector<std::pair<ObjectOption, QCheckBox*>> m_boxes;
};

inline NumberField* MakeNumberField(const QString& name, qint64 minimum, qint64 maximum, qint64 value)
{
    auto* field = new NumberField(name, minimum, maximum);
    field->SetValue(value);
    return field;
}

/// An empty field counts as 0.
inline bool HoldsValidNumber(const NumberField* field)
{
    return field->text().toLongLong() == field->Clamped();
}
