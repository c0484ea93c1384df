#pragma once

enum class VOKA_DamageZone { Front, Rear, Left, Right };
