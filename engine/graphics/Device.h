#pragma once

#include <memory>
#include <span>
#include <string>

#include "engine/graphics/CommandBuffer.h"

namespace engine {

/// What a device keeps at the moment. Levels come and go, so all of it has to stay level.
struct DeviceCounts {
  int textures = 0;
  int buffers = 0;  ///< those of a mesh count once
  int framebuffers = 0;
};

/// What runs commands. Without OpenGL this one does nothing but keep the record; see
/// OpenGLDevice.cpp for the other.
class Device {
 public:
  virtual ~Device() = default;

  static Device& Get();
  static void Set(std::unique_ptr<Device> device);  ///< none for the idle one

  /// Runs the commands now, and writes them down if Graphics::keepRecord is on.
  void Execute(std::span<const Command> commands);
  void Execute(const CommandBuffer& buffer) { Execute(buffer.Commands()); }

  /// Of what is drawn into right now.
  virtual Vector2 TargetSize() const { return {1280, 720}; }

  /// Prepares a pass of a shader with some of its words; false, and a line in the log for each
  /// fault, when it is broken.
  virtual bool Compile(const Shader&, int /*pass*/, const std::vector<std::string>& /*keywords*/) {
    return true;
  }

  /// Takes them over now, instead of when they are first drawn.
  virtual void Upload(const Texture&) {}
  virtual void Upload(const Mesh&) {}

  /// The bottom row first.
  virtual std::vector<Color32> ReadPixels(RenderTexture& texture) {
    return std::vector<Color32>(static_cast<std::size_t>(texture.width()) *
                                static_cast<std::size_t>(texture.height()));
  }
  virtual void WriteBuffer(const ComputeBuffer&, std::span<const std::byte>) {}
  virtual void ReadBuffer(const ComputeBuffer&, std::span<std::byte>) {}
  /// Whether all that was asked for is done; see ComputeBuffer::IsReady.
  virtual bool IsReady(const ComputeBuffer&) { return true; }
  virtual void SetCounter(const ComputeBuffer&, std::uint32_t) {}
  virtual void CopyCounter(const ComputeBuffer&, const ComputeBuffer&, int /*offset*/) {}

  /// Puts a finished picture into that part of the window, and black around it.
  virtual void Show(RenderTexture&, const Rect& /*place*/) {}

  virtual DeviceCounts Count() const { return {}; }

  virtual const std::string& Name() const;  ///< empty for the idle one
  bool IsIdle() const { return Name().empty(); }

 protected:
  virtual void Run(std::span<const Command>) {}
};

/// For the window or offscreen context that is current on this thread.
std::unique_ptr<Device> MakeOpenGLDevice();

}  // namespace engine
