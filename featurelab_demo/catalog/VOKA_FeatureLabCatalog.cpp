#include "featurelab_demo/catalog/VOKA_FeatureLabCatalog.h"

VOKA_FeatureLabCatalog::Entries VOKA_FeatureLabCatalog::Build()
{
    Entries entries;
    entries.reserve(167);
    for (const auto build : {BuildAssists, BuildEngine, BuildDrivetrain, BuildPhysicsAero, BuildWheels, BuildCamera,
                             BuildLights, BuildLightCones, BuildAudioVfx, BuildDamage, BuildSystems})
        build(entries);
    return entries;
}

template<class Kind>
static std::unique_ptr<Kind> New(const char* id, VOKA_FeatureLabCategory category, const char* name,
                                 const char* description, FeatureAccessor<bool> availability, const char* reason,
                                 const char* hint)
{
    auto entry = std::make_unique<Kind>();
    entry->id = id;
    entry->category = category;
    entry->name = name;
    entry->description = description;
    entry->availability = availability;
    entry->availabilityReason = reason;
    entry->vehicleHint = hint;
    return entry;
}

VOKA_FeatureLabCatalog::Entry VOKA_FeatureLabCatalog::T(const char* id, Category category, const char* name,
                                                        const char* description, FeatureAccessor<bool> get,
                                                        FeatureAccessor<void, bool> set, Available available,
                                                        const char* reason, const char* hint)
{
    auto entry = New<VOKA_FeatureLabToggle>(id, category, name, description, available, reason, hint);
    entry->get = get;
    entry->set = set;
    return entry;
}

VOKA_FeatureLabCatalog::Entry VOKA_FeatureLabCatalog::S(const char* id, Category category, const char* name,
                                                        const char* description, FeatureAccessor<float> get,
                                                        FeatureAccessor<void, float> set, const char* unit,
                                                        const char* format, float min, float max, Available available,
                                                        const char* reason, const char* hint)
{
    auto entry = New<VOKA_FeatureLabSlider>(id, category, name, description, available, reason, hint);
    entry->get = get;
    entry->set = set;
    entry->unit = unit;
    entry->format = format;
    entry->min = min;
    entry->max = max;
    return entry;
}

VOKA_FeatureLabCatalog::Entry VOKA_FeatureLabCatalog::E(const char* id, Category category, const char* name,
                                                        const char* description, std::vector<std::string> labels,
                                                        FeatureAccessor<int> get, FeatureAccessor<void, int> set,
                                                        Available available, const char* reason, const char* hint)
{
    auto entry = New<VOKA_FeatureLabEnum>(id, category, name, description, available, reason, hint);
    entry->labels = std::move(labels);
    entry->get = get;
    entry->set = set;
    return entry;
}

VOKA_FeatureLabCatalog::Entry VOKA_FeatureLabCatalog::A(const char* id, Category category, const char* name,
                                                        const char* description, const char* buttonLabel,
                                                        FeatureAccessor<void> invoke,
                                                        FeatureAccessor<std::string> status, Available available,
                                                        const char* reason, const char* hint)
{
    auto entry = New<VOKA_FeatureLabAction>(id, category, name, description, available, reason, hint);
    entry->buttonLabel = buttonLabel;
    entry->invoke = invoke;
    entry->status = status;
    return entry;
}

VOKA_FeatureLabCatalog::Entry VOKA_FeatureLabCatalog::R(const char* id, Category category, const char* name,
                                                        const char* description, FeatureAccessor<std::string> read,
                                                        Available available, const char* reason, const char* hint)
{
    auto entry = New<VOKA_FeatureLabReadout>(id, category, name, description, available, reason, hint);
    entry->read = read;
    return entry;
}
