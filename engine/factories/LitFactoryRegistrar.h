#pragma once

#include "engine/factories/LitObjFactory.h"

#include <initializer_list>

/// Has every document's object server keep a factory for the elements of some names. It stands at
/// namespace scope in the factory's source, in the folder of the class that the factory makes:
///
///     const LitFactoryRegistrar<CLitLightFactory> s_registrar{"CLitLight"};
template <class Factory>
class LitFactoryRegistrar;

struct LitFactoryClass {
    const char* m_name;
    LitRef<CLitKObjFactory> (*m_pCreate)();

    static void Register(const LitFactoryClass& factory);
    static const std::vector<LitFactoryClass>& GetAll();
};

template <class Factory>
class LitFactoryRegistrar {
public:
    LitFactoryRegistrar(std::initializer_list<const char*> names) {
        for (const char* name : names)
            LitFactoryClass::Register(
                {name, []() -> LitRef<CLitKObjFactory> { return LitMake<Factory>(); }});
    }
};
