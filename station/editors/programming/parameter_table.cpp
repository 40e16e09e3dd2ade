#include "station/editors/programming/parameter_table.h"

#include "station/devices/programming/parameter_errors.h"

#include <QComboBox>

namespace {

using Type = s_SDT_ParamInfo::Type;
using Error = ParameterError;

/// A list whose first entry is this and a parameter's number takes the entries of that parameter's list.
constexpr QStringView kSharedListMark = u"@@";

/// How many mirrors in a row follow a change. They may form a ring.
constexpr int kMostMirrors = 2;

bool ChoosesStep(const s_SDT_ParamInfo& info)
{
    return info.bits == s_SDT_ParamInfo::kChoosesStep;
}

/// Other texts, such as "007" or "1a2", can stand for the same number.
bool HasLooseText(Type type)
{
    return (type >= Type::Decimal && type <= Type::Signed) || type == Type::OwnNumber24 || type == Type::OwnNumber26;
}

bool MayMirror(const s_SDT_ParamInfo& source, const s_SDT_ParamInfo& mirror)
{
    if (source.Has(s_SDT_ParamInfo::PassesSelection))
        return mirror.type == Type::ComboIndex;
    return source.HoldsBytes() == mirror.HoldsBytes();
}

} // namespace

s_SDT_table::s_SDT_table(const std::vector<s_SDT_ParamInfo>& rows, Pages pages, QByteArray& map)
    : m_rows(rows), m_pages(std::move(pages)), m_map(map)
{
    for (const s_SDT_ParamInfo& row : rows) {
        if (auto parameter = SetDataType(row))
            Activate(m_parameters.emplace_back(std::move(*parameter)));
        else
            Refuse(row, parameter.Reason());
    }
    for (Parameter& parameter : m_parameters)
        CheckMirror(parameter);
    m_errors.removeDuplicates();
}

const s_SDT_ParamInfo* s_SDT_table::Bound(int page, const QString& control)
{
    const Parameter* parameter = Find(page, control);
    return parameter ? &parameter->info : nullptr;
}

void s_SDT_table::Load()
{
    for (const Parameter& parameter : m_parameters)
        Load(parameter);
}

void s_SDT_table::Store()
{
    for (Parameter& parameter : m_parameters)
        Store(parameter);
}

Result<s_SDT_table::Parameter> s_SDT_table::SetDataType(const s_SDT_ParamInfo& info)
{
    if (const Status sound = info.Check(m_map.size()); !sound)
        return Failure{sound.Reason()};
    if (!m_pages.contains(info.page))
        return ParameterFailure(Error::NoPage);
    QWidget* page = m_pages.at(info.page);
    const auto control = AttachControl(info, *page);
    if (!control)
        return Failure{control.Reason()};

    Parameter parameter{info, *control};
    if (!control->widget->isVisibleTo(page))
        parameter.info.flags |= s_SDT_ParamInfo::Hidden;
    if (info.Has(s_SDT_ParamInfo::Disabled) || !control->widget->isEnabledTo(page)) {
        parameter.info.flags |= s_SDT_ParamInfo::Disabled;
        control->widget->setEnabled(false);
    }

    Status bound = TakeSharedList(parameter);
    if (bound && ChoosesStep(info))
        bound = BindSubTable(parameter);
    if (!bound)
        return Failure{bound.Reason()};
    return parameter;
}

Status s_SDT_table::TakeSharedList(const Parameter& parameter) const
{
    auto* list = qobject_cast<QComboBox*>(parameter.control.widget);
    if (!list || !list->itemText(0).startsWith(kSharedListMark))
        return {};
    const uint number = list->itemText(0).mid(int(kSharedListMark.size())).toUInt();
    for (const s_SDT_ParamInfo& row : m_rows) {
        if (row.number != number || row.page != parameter.info.page)
            continue;
        const auto* source = m_pages.at(row.page)->findChild<QComboBox*>(row.control);
        if (!source || source == list)
            continue;
        list->clear();
        for (int index = 0; index < source->count(); ++index)
            list->addItem(source->itemText(index), source->itemData(index));
        return {};
    }
    return ParameterFailure(Error::NoListSource);
}

Status s_SDT_table::BindSubTable(Parameter& owner)
{
    const ParameterSubTable& table = *owner.info.subTable;
    const auto lastStep =
        qint64(std::min<quint64>(owner.info.maximum - owner.info.minimum, s_SDT_ParamInfo::kAddressLimit));
    owner.stepSize = table.stepSize;
    owner.stepCount = int(lastStep) + 1;
    owner.step = int(lastStep);

    // The rows are bound at the last step: what fits into the map there fits at every step.
    for (s_SDT_ParamInfo row : table.rows) {
        if (row.control == owner.info.control)
            return ParameterFailure(Error::SubTableNamesItsOwner);
        if (ChoosesStep(row))
            return ParameterFailure(Error::NestedSubTable);
        const qint64 address = owner.info.address + lastStep * table.stepSize + row.address;
        if (row.address < 0 || address >= s_SDT_ParamInfo::kAddressLimit)
            return ParameterFailure(Error::AddressTooLarge);
        row.address = int(address);
        row.page = owner.info.page;
        auto parameter = SetDataType(row);
        if (!parameter) {
            m_errors << parameter.Reason();
            return ParameterFailure(Error::BadSubParameter);
        }
        owner.subParameters.push_back(std::move(*parameter));
    }
    return {};
}

void s_SDT_table::Refuse(const s_SDT_ParamInfo& info, const QString& reason)
{
    m_errors << reason;
    const auto disable = [&](const QString& name) {
        if (!m_pages.contains(info.page) || name.isEmpty())
            return;
        if (auto* control = m_pages.at(info.page)->findChild<QWidget*>(name))
            control->setEnabled(false);
    };
    disable(info.control);
    if (info.subTable) {
        for (const s_SDT_ParamInfo& row : info.subTable->rows)
            disable(row.control);
    }
}

/// Nothing is written or connected before the whole of a parameter has been found sound.
void s_SDT_table::Activate(Parameter& parameter)
{
    if (!ChoosesStep(parameter.info))
        parameter.info.Reset(m_map);
    for (int step = parameter.stepCount - 1; step >= 0; --step) {
        MoveToStep(parameter, step);
        for (const Parameter& subParameter : parameter.subParameters)
            subParameter.info.Reset(m_map);
    }
    for (Parameter& subParameter : parameter.subParameters)
        Activate(subParameter);

    if (ChoosesStep(parameter.info) || parameter.info.Has(s_SDT_ParamInfo::PassesSelection)) {
        connect(qobject_cast<QComboBox*>(parameter.control.widget), &QComboBox::currentIndexChanged, this,
                [this, &parameter](int index) { Select(parameter, index); });
    }
}

s_SDT_table::Parameter* s_SDT_table::Find(int page, const QString& control)
{
    const auto matches = [&](const Parameter& parameter) {
        return parameter.info.page == page && parameter.info.control == control;
    };
    for (Parameter& parameter : m_parameters) {
        if (matches(parameter))
            return &parameter;
        if (const auto sub = std::ranges::find_if(parameter.subParameters, matches);
            sub != parameter.subParameters.end())
            return &*sub;
    }
    return nullptr;
}

/// A mirror may stand later in the table, so this waits for all rows. A parameter with a bad one works without it.
void s_SDT_table::CheckMirror(Parameter& parameter)
{
    for (Parameter& subParameter : parameter.subParameters)
        CheckMirror(subParameter);
    if (parameter.info.mirror.isEmpty())
        return;
    const Parameter* mirror = Find(parameter.info.page, parameter.info.mirror);
    if (!mirror || !MayMirror(parameter.info, mirror->info)) {
        m_errors << ParameterFailure(Error::BadMirror).reason;
        parameter.info.mirror.clear();
    }
}

void s_SDT_table::Load(const Parameter& parameter)
{
    if (parameter.info.Has(s_SDT_ParamInfo::NotExchanged))
        return;
    if (ChoosesStep(parameter.info))
        parameter.control.show(quint64(parameter.step));
    else
        Show(parameter, parameter.info.Load(m_map));
    for (const Parameter& subParameter : parameter.subParameters)
        Load(subParameter);
}

void s_SDT_table::Store(Parameter& parameter, int depth)
{
    const s_SDT_ParamInfo& info = parameter.info;
    if (info.Has(s_SDT_ParamInfo::NotExchanged))
        return;
    for (Parameter& subParameter : parameter.subParameters)
        Store(subParameter);
    const auto entered = ChoosesStep(info) ? std::nullopt : Entered(parameter);
    if (!entered)
        return;

    const bool changed = info.Store(m_map, *entered);
    const ParameterValue stored = info.Load(m_map);
    if (HasLooseText(info.type) || (stored != *entered && !info.Has(s_SDT_ParamInfo::ReadOnly)))
        Show(parameter, stored);

    // Only a change is passed on, or two parameters that mirror each other would lose an edit of the second.
    Parameter* mirror = Find(info.page, info.mirror);
    if (mirror && !ChoosesStep(mirror->info) && (changed || depth > 0) && depth < kMostMirrors) {
        Show(*mirror, stored);
        Store(*mirror, depth + 1);
    }
}

void s_SDT_table::Show(const Parameter& parameter, ParameterValue value)
{
    if (parameter.info.Has(s_SDT_ParamInfo::NotExchanged))
        return;
    if (auto* number = std::get_if<quint64>(&value); number && parameter.info.Has(s_SDT_ParamInfo::ShownPlusOne))
        ++*number;
    parameter.control.show(value);
}

std::optional<ParameterValue> s_SDT_table::Entered(const Parameter& parameter)
{
    auto value = parameter.control.value();
    auto* number = value ? std::get_if<quint64>(&*value) : nullptr;
    if (number && *number != 0 && parameter.info.Has(s_SDT_ParamInfo::ShownPlusOne))
        --*number;
    return value;
}

/// What the operator has entered for one step is stored before the controls show another.
void s_SDT_table::Select(Parameter& parameter, int index, int depth)
{
    if (ChoosesStep(parameter.info)) {
        Store(parameter);
        if (index >= 0 && index < parameter.stepCount)
            MoveToStep(parameter, index);
        Load(parameter);
    } else {
        parameter.control.show(quint64(index));
    }

    Parameter* mirror = Find(parameter.info.page, parameter.info.mirror);
    if (mirror && parameter.info.Has(s_SDT_ParamInfo::PassesSelection) && depth < kMostMirrors)
        Select(*mirror, index, depth + 1);
}

void s_SDT_table::MoveToStep(Parameter& owner, int step)
{
    const int shift = (step - std::exchange(owner.step, step)) * owner.stepSize;
    for (Parameter& subParameter : owner.subParameters)
        subParameter.info.address += shift;
}
