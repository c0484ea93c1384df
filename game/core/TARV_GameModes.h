#pragma once

struct TARV_GameModes {
    enum class Mode { Race, Trailblazer, Pursuit, Checkpoint };
};
