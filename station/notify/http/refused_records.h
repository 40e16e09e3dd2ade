#pragma once

#include <QtGlobal>

#include <algorithm>
#include <deque>
#include <set>
#include <vector>

/// Records of the batches on which the fire-monitoring service fails although it is up. It does not say which record is
/// at fault, so a part that fails is halved until the sound records have gone and each faulty one stands alone.
/// `Item` has an `object` and a `Key()`.
template <typename Item>
class RefusedRecords {
public:
    using Part = std::vector<Item>;

    bool IsEmpty() const { return m_untried.empty() && m_faulty.empty(); }

    /// The next part to post; there must be one. Faulty records take turns, once nothing else waits.
    Part TakeNext()
    {
        auto& parts = m_untried.empty() ? m_faulty : m_untried;
        Part part = std::move(parts.front());
        parts.pop_front();
        return part;
    }

    bool HasUntried() const { return !m_untried.empty(); }

    /// For a part on which the service has failed.
    void AddFailed(Part part)
    {
        if (part.size() == 1) {
            m_faulty.push_back(std::move(part));
            return;
        }
        std::set<decltype(Item::object)> objects;
        for (const Item& item : part)
            objects.insert(item.object);

        // Objects are parted first, so that a flood from one that the service cannot take delays no other's fire.
        if (objects.size() > 1) {
            const auto median = *std::next(objects.begin(), std::ssize(objects) / 2);
            const auto middle =
                std::stable_partition(part.begin(), part.end(), [&](const Item& item) { return item.object < median; });
            m_untried.emplace_front(middle, part.end());
            m_untried.emplace_front(part.begin(), middle);
        } else {
            const auto middle = part.begin() + std::ssize(part) / 2;
            m_untried.emplace_back(part.begin(), middle);
            m_untried.emplace_back(middle, part.end());
        }
    }

    /// Drops the records that `batch` holds anew: an old description must not reach the service after the new one.
    void ForgetReplacedBy(const Part& batch)
    {
        std::set<qint64> keys;
        for (const Item& item : batch)
            keys.insert(item.Key());
        for (auto* parts : {&m_untried, &m_faulty}) {
            for (Part& part : *parts)
                std::erase_if(part, [&](const Item& item) { return keys.contains(item.Key()); });
            std::erase_if(*parts, [](const Part& part) { return part.empty(); });
        }
    }

    template <typename Change>
    void ForEach(Change change)
    {
        for (auto* parts : {&m_untried, &m_faulty}) {
            for (Part& part : *parts)
                std::ranges::for_each(part, change);
        }
    }

    Part All() const
    {
        Part all;
        for (const auto* parts : {&m_untried, &m_faulty}) {
            for (const Part& part : *parts)
                all.insert(all.end(), part.begin(), part.end());
        }
        return all;
    }

private:
    std::deque<Part> m_untried;
    std::deque<Part> m_faulty; ///< Of one record each.
};
