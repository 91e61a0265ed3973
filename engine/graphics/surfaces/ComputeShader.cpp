/*
 * Checks sizes and validity before buffers reach the graphics device, and runs kernels through a
 * command buffer of their own. A buffer with an impossible count or stride is logged and becomes 0
 * by 0, after which reads, writes and counter calls pass it over.
 */
#include "engine/graphics/surfaces/ComputeShader.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/graphics/Device.h"
#include "engine/scene/Describe.h"

namespace engine {

DESCRIBE(ComputeBuffer)
DESCRIBE(ComputeShader)

ComputeBuffer::ComputeBuffer(int count, int stride, ComputeBufferType)
    : count_(count), stride_(stride) {
  if (IsValid()) return;
  count_ = stride_ = 0;
  Log::Error(Text("A buffer can't have ", count, " records of ", stride, " bytes"));
}

void ComputeBuffer::Write(std::span<const std::byte> bytes) {
  // Widened before multiplying: 100,000 records of 50,000 bytes would overflow an int.
  const auto room = static_cast<std::size_t>(count_) * static_cast<std::size_t>(stride_);
  if (bytes.size() > room)
    Log::Error(Text(bytes.size(), " bytes don't fit into a buffer of ", room), this);
  else if (IsValid())
    Device::Get().WriteBuffer(*this, bytes);
}

void ComputeBuffer::Read(std::span<std::byte> bytes) const {
  const auto room = static_cast<std::size_t>(count_) * static_cast<std::size_t>(stride_);
  // Asks for no more than the buffer holds; the rest of a longer span isn't handed to the device.
  if (IsValid()) Device::Get().ReadBuffer(*this, bytes.first(std::min(bytes.size(), room)));
}

bool ComputeBuffer::IsReady() const { return IsValid() && Device::Get().IsReady(*this); }

void ComputeBuffer::SetCounterValue(std::uint32_t count) {
  if (IsValid()) Device::Get().SetCounter(*this, count);
}

void ComputeBuffer::CopyCount(const ComputeBuffer& from, ComputeBuffer& to, int offsetInBytes) {
  if (from.IsValid() && to.IsValid()) Device::Get().CopyCounter(from, to, offsetInBytes);
}

Ref<ComputeShader> ComputeShader::Find(std::string_view shader) {
  if (!Shader::Find(shader)) return {};
  return new ComputeShader(shader);
}

void ComputeShader::Dispatch(int kernel, int x, int y, int z) const {
  CommandBuffer commands;
  commands.DispatchCompute(*this, kernel, x, y, z);
  Device::Get().Execute(commands);
}

}  // namespace engine
