#pragma once
#include "engine/core/Node.h"
#include <mutex>

// A service of which a scene has one: found in the scene, or created on first use on a new object named after the
// class. Never none, except while a scene closes.
template<class T> class NIVO_Singleton : public Component {
public:
    static Ref<T> Instance()
    {
        const std::lock_guard guard(m_Lock);
        if (!m_Instance) m_Instance = Any<T>();
        if (!m_Instance) m_Instance = NewNode(std::string(TypeName<T>()))->template Add<T>();
        return m_Instance;
    }

    FIELDS(Component)

private:
    static inline Ref<T> m_Instance;
    static inline std::recursive_mutex m_Lock; // waking the new one may ask for it
};
