#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/graphics/surfaces/Material.h"

namespace engine {

struct DeviceBuffer;

enum class ComputeBufferType { Structured, Append, IndirectArguments };

/// Records that shaders read and write.
class ComputeBuffer : public Asset {
 public:
  ComputeBuffer() = default;
  ComputeBuffer(int count, int stride, ComputeBufferType type = ComputeBufferType::Structured);

  int count() const { return count_; }
  int stride() const { return stride_; }  ///< bytes of one record

  template <class T>
  void SetData(std::span<const T> records) {
    Write(std::as_bytes(records));
  }
  template <class T>
  void SetData(const std::vector<T>& records) {
    SetData(std::span<const T>(records));
  }
  /// Whether GetData would give what was asked for up to the first such question, without waiting.
  bool IsReady() const;
  /// Waits until everything drawn so far is done.
  template <class T>
  void GetData(std::vector<T>& records) const {
    Read(std::as_writable_bytes(std::span<T>(records)));
  }

  /// How many records shaders have appended.
  void SetCounterValue(std::uint32_t count);
  static void CopyCount(const ComputeBuffer& from, ComputeBuffer& to, int offsetInBytes);

  void Release() { device.reset(); }
  bool IsValid() const { return count_ > 0 && stride_ > 0; }

  mutable std::shared_ptr<DeviceBuffer> device;

 private:
  void Write(std::span<const std::byte> bytes);
  void Read(std::span<std::byte> bytes) const;

  int count_ = 0, stride_ = 0;

  TYPE(ComputeBuffer, Asset)
};

/// Work for the graphics device that draws nothing: a shader whose passes are kernels.
class ComputeShader : public Material {
 public:
  ComputeShader() = default;
  explicit ComputeShader(std::string_view shader) : Material(shader) {}
  /// None when there is no such shader.
  static Ref<ComputeShader> Find(std::string_view shader);

  int FindKernel(std::string_view name) const { return shader() ? shader()->FindPass(name) : -1; }
  /// Runs so many groups of the kernel, now. Nothing happens for counts below 1.
  void Dispatch(int kernel, int x, int y, int z) const;

  TYPE(ComputeShader, Material)
};

}  // namespace engine
