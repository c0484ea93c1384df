#pragma once
// One object for the whole process, never copied: rebinding changes it in place.
#include "engine/input/InputAction.h"

class ActionAsset;

class ActionMap : public Asset {
public:
    Ref<InputAction> Find(std::string_view action) const; // by exact name; a missing one gives none
    bool Enabled() const;                                 // while any action is
    void Enable();
    void Disable();
    ActionAsset* Owner() const { return asset; }
    const std::vector<std::unique_ptr<InputAction>>& Actions() const { return actions; }

    InputAction& Add(std::string action, ActionKind kind); // authoring

private:
    friend class ActionAsset;
    ActionAsset* asset = nullptr;
    std::vector<std::unique_ptr<InputAction>> actions;
};

class ActionAsset : public Asset {
public:
    ActionAsset();
    ~ActionAsset() override;

    Ref<ActionMap> Find(std::string_view map) const;
    Ref<InputAction> FindAction(std::string_view map, std::string_view action) const;
    bool Enabled() const;
    void Enable();
    void Disable();
    const std::vector<std::unique_ptr<ActionMap>>& Maps() const { return maps; }

    ActionMap& Add(std::string map); // authoring

    std::string SaveOverrides() const;         // JSON: a list of id and path
    void LoadOverrides(std::string_view json); // replaces all; bad text is an error in the log and leaves the defaults

private:
    std::vector<std::unique_ptr<ActionMap>> maps;
};
