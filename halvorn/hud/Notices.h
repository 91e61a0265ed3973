#pragma once

#include <functional>
#include <string_view>

namespace halvorn {

inline constexpr std::string_view kHudTexts = "Hud";  ///< the category of the display's own texts
inline constexpr float kNoticeTime = 2.5f;            ///< seconds for which a notice stands there
inline constexpr float kNewsTime = 5;                 ///< and for which something new is named

/// Tells the player something for a moment, and the log. Does nothing where there is no HUD. What
/// may become untrue before its time says how to see that, and goes then.
void ShowNotice(std::string_view text, float seconds = kNoticeTime,
                std::function<bool()> isTrue = {});

}  // namespace halvorn
