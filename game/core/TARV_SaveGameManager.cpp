#include "game/core/TARV_SaveGameManager.h"
#include "engine/core/Application.h"
#include "engine/core/Clock.h"
#include "engine/core/Files.h"
#include "engine/core/Frame.h"
#include "engine/core/Json.h"
#include "engine/core/NumberText.h"
#include "engine/core/Preferences.h"
#include "engine/core/Ticks.h"
#include "engine/math/Numbers.h"
#include "engine/math/Random.h"
#include "game/core/NamedLog.h"
#include "game/core/TARV.h"
#include "game/core/TARV_Events.h"
#include "game/core/TARV_PlayerVehicles.h"
#include "game/core/TARV_Settings.h"
#include "vehicle/core/VOKA_CarController.h"

static AtStartFunction restartSave{TARV_SaveGameManager::Restart};

static uint32_t Hash(std::string_view text)
{
    uint32_t hash = 2166136261u;
    for (const char c : text) hash = (hash ^ uint8_t(c)) * 16777619u;
    return hash;
}

void TARV_SaveGameManager::Restart()
{
    instance = {};
    saveData = {};
    isInitialized = isDirty = fileIsSound = false;
    lastSavedDataHash = 0;
    damageNews = nullptr;
}

std::string TARV_SaveGameManager::SaveFilePath()
{
    const Ref<TARV_Settings> settings = TARV_Settings::Instance();
    const std::string name = settings && settings->useProcessIdForSaveFile
                                 ? Format("TARV_SaveData_{0}.json", Application::ProcessId())
                                 : saveFileName;
    return Files::Join(Application::dataFolder, name);
}
static std::string BackupPath() { return TARV_SaveGameManager::SaveFilePath() + ".backup"; }

// ---- loading ----

static constexpr const char* requiredKeys[] = {"playerName", "playerMoney", "selectedVehicle"};

bool TARV_SaveGameManager::ValidateJsonStructure(const std::string& json)
{
    for (const char* key : requiredKeys)
        if (json.find(key) == std::string::npos) return false;
    return true;
}

// What no game has written comes from a damaged or edited file: such a value falls back to that of a new record.
static void ReplaceAbsurdValues(TARV_SaveData& data)
{
    const TARV_SaveData fresh;
    std::string replaced;
    const auto keep = [&](auto TARV_SaveData::*field, const char* name, auto low, auto high) {
        if (data.*field >= low && data.*field <= high) return;
        replaced += replaced.empty() ? name : std::string(", ") + name;
        data.*field = fresh.*field;
    };
    keep(&TARV_SaveData::audioVolume, "audioVolume", 0, 1);
    keep(&TARV_SaveData::musicVolume, "musicVolume", 0, 1);
    keep(&TARV_SaveData::drawDistance, "drawDistance", 10, 100000);
    keep(&TARV_SaveData::maxRealtimeLights, "maxRealtimeLights", 0, 1000);
    keep(&TARV_SaveData::trafficDensity, "trafficDensity", 0, 1000);
    if (!replaced.empty())
        saveLog.Warn("The save held impossible values, replaced by the usual ones: " + replaced + ".");
}

// A field that can't be read makes the whole a damaged one: it would start from nothing, and so would be lost.
static bool ParseSave(const std::string& json, TARV_SaveData& data, std::string& error)
{
    TARV_SaveData parsed;
    const JsonResult result = FromJson(json, parsed);
    error = result.error;
    if (result && json[json.find_first_not_of(" \t\r\n")] != '{') error = "the file holds no record";
    if (error.empty() && !result.wrong.empty()) error = result.wrong.front();
    for (const char* key : requiredKeys) // a damaged name may still hold the word
        if (error.empty() && std::ranges::count(result.missing, key)) error = std::string(key) + " is missing";
    if (!error.empty()) return false;
    ReplaceAbsurdValues(parsed);
    data = std::move(parsed);
    return true;
}

bool TARV_SaveGameManager::LoadBackup()
{
    std::string json, error;
    return Files::Exists(BackupPath()) && Files::ReadText(BackupPath(), json) && ValidateJsonStructure(json) &&
           ParseSave(json, saveData, error);
}

void TARV_SaveGameManager::Load()
{
    const std::string path = SaveFilePath();
    fileIsSound = false;
    if (!Files::Exists(path)) {
        saveLog.Tell("No save file found, using default data.");
        SetDefaultValues();
        return Save();
    }
    std::string json, error;
    const FileResult read = Files::ReadText(path, json);
    if (read && ValidateJsonStructure(json) && ParseSave(json, saveData, error)) {
        fileIsSound = true;
        MigrateDataIfNeeded();
        return saveLog.Tell("Game loaded successfully from " + path);
    }

    const bool missesFields = read && !json.empty() && !ValidateJsonStructure(json);
    if (!read) saveLog.Fail("Failed to load game data: " + read.error);
    else if (json.empty()) saveLog.Warn(Files::Exists(BackupPath()) ? "Save file is empty, attempting backup."
                                                                    : "Save file is empty, using default data.");
    else if (missesFields) saveLog.Warn("Save file appears corrupted (missing required fields), attempting backup.");
    else saveLog.Fail("Failed to load game data: " + error);

    if (!json.empty()) { // the next write replaces the file
        const std::string kept = path + ".damaged";
        if (Files::Copy(path, kept)) saveLog.Warn("The damaged save is kept as " + kept);
    }
    damageNews = "The last good one is in use.";
    if (LoadBackup()) return saveLog.Tell("Loaded from backup file.");
    damageNews = "A new one has begun; the damaged file is kept.";
    saveLog.Warn("There is no usable backup, using default data.");
    SetDefaultValues();
    Save(missesFields);
}

void TARV_SaveGameManager::MigrateDataIfNeeded()
{
    if (saveData.version == 0) {
        saveLog.Tell("Migrating save data from version 0 to version 1.");
        saveData.version = 1;
        MarkDirty();
    }
    if (saveData.version == CURRENT_SAVE_VERSION)
        saveLog.Tell(Format("Save data is current version ({0}).", saveData.version));
    else if (saveData.version > CURRENT_SAVE_VERSION)
        saveLog.Warn(
            Format("Save data version ({0}) is newer than current version ({1}). This may cause compatibility issues.",
                   saveData.version, CURRENT_SAVE_VERSION));
}

void TARV_SaveGameManager::EnsureInitialized()
{
    if (isInitialized) return;
    const Ref<TARV_SaveGameManager> manager = Instance();
    if (!manager) saveLog.Tell("No instance found, initializing with default data.");
    isInitialized = true; // first: what is told while loading may ask for the save
    Load();
    if (manager) manager->ApplyLoadedSettings();
}

void TARV_SaveGameManager::SetDefaultValues()
{
    const TARV_Settings usual;
    const Ref<TARV_Settings> settings = TARV_Settings::Instance();
    if (!settings) saveLog.Warn("Settings not available, using fallback defaults.");
    const TARV_Settings& from = settings ? *settings : usual;

    saveData.playerName = (settings ? from.defaultPlayerName : "Player") + " " + Pattern(Random::Range(0, 999), "000");
    saveData.playerMoney = from.defaultMoney;
    saveData.selectedVehicle = from.defaultSelectedVehicleIndex;
    saveData.selectedScene = from.defaultSelectedSceneIndex;
    saveData.audioVolume = from.defaultAudioVolume;
    saveData.musicVolume = from.defaultMusicVolume;
    saveData.imageEffects = from.defaultImageEffects;
    saveData.shadows = from.defaultShadows;
    saveData.drawDistance = from.defaultDrawDistance;
    saveData.shadowResolution = from.defaultShadowResolution;
    saveData.maxRealtimeLights = from.defaultMaxRealtimeLights;
    saveData.antialiasingMode = from.defaultAntialiasingMode;
    saveData.softShadows = from.defaultSoftShadows;
    saveData.autoHandbrakeEnabled = from.defaultAutoHandbrakeEnabled;
    saveData.trafficDensity = from.defaultTrafficDensity;
    saveData.multiplayerLevel = from.defaultMultiplayerLevel;
    saveData.firstGameplay = true;
    std::vector<int>& owned = saveData.ownedVehicles;
    if (std::find(owned.begin(), owned.end(), saveData.selectedVehicle) == owned.end())
        owned.push_back(saveData.selectedVehicle);
    saveLog.Tell(
        Format("Default values set. Player name: {0}, Money: ${1}", saveData.playerName, saveData.playerMoney));
}

// ---- writing ----

void TARV_SaveGameManager::Save(bool force)
{
    if (!Application::canSave || Application::dataFolder.empty()) return; // told at the start
    if (!force && !isDirty) return saveLog.Tell("No changes to save, skipping.");
    if (!force && Hash(ToJson(saveData, JsonStyle::Indented)) == lastSavedDataHash) {
        isDirty = false;
        return saveLog.Tell("Data hash unchanged, skipping save.");
    }
    saveData.lastSaveTime = LocalTime("yyyy-MM-dd HH:mm:ss");
    saveData.version = CURRENT_SAVE_VERSION;
    const std::string json = ToJson(saveData, JsonStyle::Indented);
    const Ref<TARV_SaveGameManager> manager = Instance();
    if (manager && manager->createBackup) CreateBackup();
    if (const FileResult written = Files::WriteText(SaveFilePath(), json); !written) {
        saveLog.Fail("Failed to save game data: " + written.error);
        if (Files::Exists(BackupPath())) saveLog.Warn("Attempting to restore from backup due to save failure.");
        return; // files are written whole, so the old one is as it was; the next save tries again
    }
    fileIsSound = true;
    lastSavedDataHash = Hash(json);
    isDirty = false;
    saveLog.Tell("Game saved successfully to " + SaveFilePath());
}

void TARV_SaveGameManager::CreateBackup()
{
    if (!fileIsSound || !Files::Exists(SaveFilePath())) return; // a damaged file must not replace the good backup
    const FileResult copied = Files::Copy(SaveFilePath(), BackupPath());
    if (copied) saveLog.Tell("Backup created.");
    else saveLog.Warn("Failed to create backup: " + copied.error);
}

void TARV_SaveGameManager::Delete()
{
    if (Files::Exists(SaveFilePath())) {
        FileResult deleted = Files::Delete(SaveFilePath());
        if (deleted) deleted = Files::Delete(BackupPath());
        if (deleted) saveLog.Tell("Save file deleted successfully.");
        else saveLog.Fail("Failed to delete save file: " + deleted.error);
    }
    fileIsSound = false;
    DeletePreferences();
    saveData = {};
    SetDefaultValues();
}

void TARV_SaveGameManager::DeletePreferences()
{
    std::vector<std::string> keys = {"TARV_QualityLevel", "TARV_AudioVolume",   "TARV_MusicVolume",
                                     "TARV_Shadows",      "TARV_ImageEffects",  "TARV_Language",
                                     "rebinds",           "SelectedVOKAVehicle"};
    if (const Ref<TARV_PlayerVehicles> list = TARV_PlayerVehicles::Instance())
        for (const TARV_PlayerVehicles::PlayerVehicle& entry : list->playerVehicles)
            if (entry.vehicle) {
                const std::string& name = entry.vehicle->node->name; // loadout and damage are kept under it
                keys.insert(keys.end(), {name, name + "_DamageData"});
            }
    for (const std::string& key : keys) Preferences::Delete(key);
    Preferences::Flush();
    saveLog.Tell("Preference keys of the game and of its vehicles cleared.");
}

// ---- small operations ----

std::string TARV_SaveGameManager::GetSaveDataInfo()
{
    return Format("Save Data Info:\nPlayer: {0}\nMoney: ${1}\nVehicle: {2}\nOwned Vehicles: {3}\nFirst Gameplay: {4}\n"
                  "Network Stats - Wins: {5}, Losses: {6}",
                  saveData.playerName, saveData.playerMoney, saveData.selectedVehicle, saveData.ownedVehicles.size(),
                  saveData.firstGameplay, saveData.multiplayerWins, saveData.multiplayerLosses);
}

void TARV_SaveGameManager::RecordMatchResult(bool won)
{
    ++(won ? saveData.multiplayerWins : saveData.multiplayerLosses);
    ++saveData.totalMultiplayerMatches;
    MarkDirty();
}
float TARV_SaveGameManager::GetWinRate()
{
    const int matches = saveData.totalMultiplayerMatches;
    return matches == 0 ? 0 : float(saveData.multiplayerWins) / float(matches) * 100;
}
void TARV_SaveGameManager::UpdateLastOnlineTime()
{
    saveData.lastOnlineTime = LocalTime("MM/dd/yyyy HH:mm:ss");
    MarkDirty();
}
void TARV_SaveGameManager::UpdateSaveData(const std::function<void(TARV_SaveData&)>& action)
{
    action(saveData);
    MarkDirty();
}
