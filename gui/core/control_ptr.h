#pragma once
#include <memory>

class ZControl;

// A pointer to a control that becomes null when the control is destroyed. It owns nothing. Any handler may delete any
// control, so use one for every link that is kept, and as a liveness token around whatever runs handlers:
//
//     const ZControlPtr self(this);
//     OnChange.ExecuteImmediately({this});
//     if (!self)
//         return true;
//
// Main thread only.
template <class Control = ZControl> class ZControlPtr {
public:
    ZControlPtr() = default;
    ZControlPtr(Control* control)
        : m_control(control)
        , m_isAlive(control ? control->GetLivenessToken() : nullptr)
    {
    }

    Control* Get() const { return m_isAlive && *m_isAlive ? m_control : nullptr; }
    operator Control*() const { return Get(); }
    Control* operator->() const { return Get(); }

private:
    Control* m_control = nullptr;
    std::shared_ptr<const bool> m_isAlive;
};
