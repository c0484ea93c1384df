#pragma once

class Button;
class VOKA_UI_ModernDashboard;

// The page on which the player binds other keys and buttons. `opens` shows it in place of the options.
void AddControlsPage(VOKA_UI_ModernDashboard& dashboard, Button& opens);
