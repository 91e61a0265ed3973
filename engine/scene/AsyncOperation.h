#pragma once

namespace engine {

/// Something that goes on in the background, frame by frame. Held by std::shared_ptr; routines can
/// `co_await` it.
class AsyncOperation {
 public:
  virtual ~AsyncOperation() = default;
  bool isDone = false;
  float progress = 0;                ///< 0 to 1
  bool allowSceneActivation = true;  ///< a load stops at 0.9 until this is true
};

}  // namespace engine
