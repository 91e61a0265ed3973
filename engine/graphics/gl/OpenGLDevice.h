#pragma once

#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>

#include "engine/graphics/Device.h"
#include "engine/graphics/gl/Resources.h"

namespace engine {

/// Runs commands with OpenGL. How materials reach it stands in Materials.cpp.
class OpenGLDevice : public Device {
 public:
  OpenGLDevice();
  ~OpenGLDevice() override;

  Vector2 TargetSize() const override {
    return {static_cast<float>(width_), static_cast<float>(height_)};
  }
  bool Compile(const Shader& shader, int pass, const std::vector<std::string>& keywords) override {
    return DeviceShader::Variant(shader, pass, keywords).id != 0;
  }
  void Upload(const Texture& texture) override { DeviceTexture::Of(texture); }
  void Upload(const Mesh& mesh) override { DeviceMesh::Of(mesh, instances_); }
  std::vector<Color32> ReadPixels(RenderTexture& texture) override;
  void WriteBuffer(const ComputeBuffer& buffer, std::span<const std::byte> bytes) override;
  void ReadBuffer(const ComputeBuffer& buffer, std::span<std::byte> bytes) override;
  bool IsReady(const ComputeBuffer& buffer) override;
  void SetCounter(const ComputeBuffer& buffer, std::uint32_t count) override;
  void CopyCounter(const ComputeBuffer& from, const ComputeBuffer& to, int offset) override;
  void Show(RenderTexture& picture, const Rect& place) override;
  DeviceCounts Count() const override;
  const std::string& Name() const override { return name_; }

 protected:
  void Run(std::span<const Command> commands) override;

 private:
  void Do(const command::SetTarget& command);
  void Do(const command::SetViewport& command);
  void Do(const command::SetClip& command);
  void Do(const command::Clear& command);
  void Do(const command::SetCamera& command);
  void Do(const command::SetCameraTargets& command);
  void Do(const command::SetBlock& command);
  void Do(const command::Draw& command);
  void Do(const command::DrawShape& command);
  void Do(const command::DrawProcedural& command);
  void Do(const command::Blit& command);
  void Do(const command::SetGlobal& command);
  void Do(const command::SetGlobalTarget& command);
  void Do(const command::SetKeyword& command);
  void Do(const command::GetTemporary& command);
  void Do(const command::Dispatch& command);

  void MakeShapeArray();
  void MakeTriangle();
  Ref<Texture> Resolve(const RenderTarget& target) const;
  const std::shared_ptr<const MaterialState>& PlainCopy();
  const Shader& Loud();
  /// Readies a pass for drawing; false when there is nothing to draw with.
  bool Use(const std::shared_ptr<const MaterialState>& material, int pass,
           const std::shared_ptr<const MaterialPropertyBlock>& properties, bool isLamp = false);
  void SetInputs(Program& program, const MaterialPropertyBlock* own,
                 const MaterialPropertyBlock* properties);
  void SetState(const PassState& state);
  void SetLampState(bool isLamp);
  /// What a shader sees under that name, and of which layer, or -1.
  std::pair<Ref<Texture>, int> Sampled(int id, const MaterialPropertyBlock::Entry* entry) const;
  void BindTexture(const Program::Uniform& uniform, const MaterialPropertyBlock::Entry* entry);
  void BindBuffers(const Program& program, const MaterialPropertyBlock* own,
                   const MaterialPropertyBlock* properties);
  GLuint SamplerFor(const Texture& texture, bool hasMips, bool compares);
  std::size_t Stream(std::span<const command::Instance> instances);

  std::string name_;
  GLuint instances_ = 0, camera_ = 0, shapes_ = 0, shapeVertices_ = 0, shapeIndices_ = 0;
  GLuint empty_ = 0;     ///< a vertex array for shaders that make their own vertices
  GLuint triangle_ = 0;  ///< one that covers the whole target
  command::Instance* mapped_ = nullptr;
  std::size_t half_ = 0, streamed_ = 0;  ///< the half of it that is being filled, and how far
  GLsync read_[2] = {};                  ///< reached when nothing reads a half any more
  std::map<int, GLuint> blocks_, samplers_;

  // What commands have set.
  RenderTarget cameraColor_, cameraDepth_;
  Ref<Texture> activeColor_, activeDepth_;
  int activeLayer_ = -1;
  int width_ = 0, height_ = 0;
  std::unordered_map<int, Ref<RenderTexture>> temporaries_;
  std::unordered_map<int, std::pair<Ref<Texture>, int>> globalTargets_;  ///< with a layer, or -1
  Ref<Texture> source_;                                                  ///< of the running blit

  std::shared_ptr<const MaterialState> copy_;  ///< of blits without a material
  Ref<Shader> loud_;                           ///< ends with the game that it was made in
  std::uint64_t globals_ = 0;                  ///< goes up whenever shared values may have changed
  const Program* last_ = nullptr;
  bool isCut_ = false;  ///< draws end at the box that a lamp reaches
};

}  // namespace engine
