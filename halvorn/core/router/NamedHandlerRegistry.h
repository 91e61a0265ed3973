#pragma once

#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "engine/base/Delegate.h"
#include "engine/base/Static.h"
#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// How a handler is called.
enum class CallOptions {
  Usual = 1,
  ReportMissing = 2,    ///< an error when nobody answers
  IncludeInactive = 4,  ///< inactive objects and disabled components answer, too
};
inline CallOptions operator|(CallOptions a, CallOptions b) {
  return static_cast<CallOptions>(static_cast<int>(a) | static_cast<int>(b));
}
inline bool HasOption(CallOptions options, CallOptions option) {
  return static_cast<int>(options) & static_cast<int>(option);
}

/// Handlers that hang on an object under a name, for whoever meets that object: a shot that pushes
/// what it hits, an explosion that kicks a camera.
///
///   NamedHandlerRegistry::Register<void(Vector3)>(root, "Push", Bind<&Motor::AddForce>(this));
///   NamedHandlerRegistry::Call<void(Vector3)>(hit, "Push", force);
///
/// Several may share a name; those with the signature of the call run, in order.
class NamedHandlerRegistry {
 public:
  template <class Signature>
  static void Register(Ref<Object> target, std::string_view name,
                       const std::type_identity_t<Delegate<Signature>>& handler) {
    Add(target, name, handler);
  }
  template <class Signature>
  static void Unregister(Ref<Object> target, std::string_view name,
                         const std::type_identity_t<Delegate<Signature>>& handler) {
    Remove(target, name, handler);
  }
  /// All handlers on the object.
  static void Unregister(Ref<Object> target) { handlers_->erase(target); }
  /// The same, and those of the component's own that hang on its transform.
  static void UnregisterAll(Ref<Component> target);

  /// Calls what hangs on the target itself. Inactive objects and disabled components don't answer.
  /// Gives the last answer, or an empty one.
  template <class Signature, class... Arguments>
  static auto Call(CallOptions options, Ref<Object> target, std::string_view name,
                   const Arguments&... arguments) {
    if (!Answers(target, options)) target = nullptr;
    if (HasOption(options, CallOptions::ReportMissing) && !Caller<Signature>::Has(target, name))
      ReportMissing(name);
    return Caller<Signature>::Call(target, name, arguments...);
  }
  template <class Signature, class... Arguments>
  static auto Call(Ref<Object> target, std::string_view name, const Arguments&... arguments) {
    return Call<Signature>(CallOptions::Usual, target, name, arguments...);
  }
  /// The same for the first that has such a handler: a component, its transform, or one above it.
  template <class Signature, class... Arguments>
  static auto CallUpwards(CallOptions options, Ref<Object> target, std::string_view name,
                          const Arguments&... arguments) {
    while (target && !(Answers(target, options) && Caller<Signature>::Has(target, name)))
      target = Above(*target);
    return Call<Signature>(options, target, name, arguments...);
  }
  template <class Signature, class... Arguments>
  static auto CallUpwards(Ref<Object> target, std::string_view name,
                          const Arguments&... arguments) {
    return CallUpwards<Signature>(CallOptions::Usual, target, name, arguments...);
  }

  /// All that is registered: a line for each object, name and handler.
  static std::string Describe();

 private:
  struct NamedHandler {
    std::string name;
    AnyDelegate handler;
  };
  using Handlers = std::vector<NamedHandler>;

  template <class Signature>
  struct Caller;
  template <class R, class... Arguments>
  struct Caller<R(Arguments...)> {
    static std::vector<Delegate<R(Arguments...)>> Find(Ref<Object> target, std::string_view name) {
      std::vector<Delegate<R(Arguments...)>> found;
      for (const NamedHandler& it : On(target))
        if (it.name == name && it.handler.IsAlive())
          if (const auto typed = it.handler.As<R(Arguments...)>()) found.push_back(typed);
      return found;
    }
    static bool Has(Ref<Object> target, std::string_view name) {
      return !Find(target, name).empty();
    }
    static R Call(Ref<Object> target, std::string_view name, const Arguments&... arguments) {
      if constexpr (std::is_void_v<R>) {
        for (const auto& handler : Find(target, name))
          if (handler.IsAlive()) handler(arguments...);
      } else {
        R answer{};
        for (const auto& handler : Find(target, name))
          if (handler.IsAlive()) answer = handler(arguments...);
        return answer;
      }
    }
  };

  static void Add(Ref<Object> target, std::string_view name, const AnyDelegate& handler);
  static void Remove(Ref<Object> target, std::string_view name, const AnyDelegate& handler);
  static const Handlers& On(Ref<Object> target);
  static bool Answers(Ref<Object> target, CallOptions options);
  static void ReportMissing(std::string_view name);
  static Ref<Object> Above(Object& target);

  static inline Static<std::unordered_map<Ref<Object>, Handlers>> handlers_;
};

}  // namespace halvorn
