/*
 * Holds the one current device and passes commands to it. Execute first counts the writes to
 * render textures and, if asked, puts the commands into the record, then hands the whole span to
 * Run.
 */
#include "engine/graphics/Device.h"

#include "engine/graphics/Graphics.h"

namespace engine {
namespace {

std::unique_ptr<Device> device;

/// Notes that something is drawn into a texture.
void Mark(const RenderTarget& target) {
  // Targets known by kind or name hold no texture and count nothing.
  if (auto* texture = dynamic_cast<const RenderTexture*>(target.texture.Get())) ++texture->writes;
}

}  // namespace

Device& Device::Get() {
  if (!device) device = std::make_unique<Device>();
  return *device;
}

// After null the next Get makes an idle device.
void Device::Set(std::unique_ptr<Device> next) { device = std::move(next); }

const std::string& Device::Name() const {
  static const std::string none;
  return none;
}

void Device::Execute(std::span<const Command> commands) {
  for (const Command& command : commands) {
    if (const auto* target = std::get_if<command::SetTarget>(&command)) {
      for (const RenderTarget& color : target->colors) Mark(color);
    } else if (const auto* blit = std::get_if<command::Blit>(&command)) {
      Mark(blit->target);
    }
    if (Graphics::keepRecord) Graphics::Write(command);
  }
  Run(commands);
}

}  // namespace engine
