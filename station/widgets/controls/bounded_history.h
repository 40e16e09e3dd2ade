#pragma once

#include <deque>

/// Undo and redo stacks of fixed depth; a full stack forgets its oldest entry.
template <class State>
class s_BoundedHistory {
public:
    explicit s_BoundedHistory(int undoDepth = kDefaultDepth, int redoDepth = kDefaultDepth)
        : m_undo(undoDepth), m_redo(redoDepth)
    {
    }

    /// Remembers the state that is being left. Nothing can be redone after it.
    void Push(const State& state)
    {
        m_undo.Push(state);
        m_redo.states.clear();
    }

    bool Undo(State& current) { return Step(m_undo, m_redo, current); }
    bool Redo(State& current) { return Step(m_redo, m_undo, current); }
    int UndoCount() const { return int(m_undo.states.size()); }
    int RedoCount() const { return int(m_redo.states.size()); }

    void ClearAll()
    {
        m_undo.states.clear();
        m_redo.states.clear();
    }

private:
    static constexpr int kDefaultDepth = 5;

    struct Stack {
        explicit Stack(int wantedDepth) : depth(wantedDepth < 1 ? kDefaultDepth : wantedDepth) {}

        void Push(const State& state)
        {
            if (int(states.size()) == depth)
                states.pop_front();
            states.push_back(state);
        }

        int depth;
        std::deque<State> states;
    };

    static bool Step(Stack& from, Stack& to, State& current)
    {
        if (from.states.empty())
            return false;
        to.Push(current);
        current = from.states.back();
        from.states.pop_back();
        return true;
    }

    Stack m_undo;
    Stack m_redo;
};
