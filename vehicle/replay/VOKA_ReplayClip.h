#pragma once

// A recorded stretch of driving, from the buffer or from a file.
class VOKA_ReplayClip {};
