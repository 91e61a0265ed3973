/*
 * Lets a vector operation be passed around as an object that carries its own operand and writes
 * its result to a holder given by the caller.
 */
#pragma once

#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A vector that several parts of a motion share.
struct Float3Holder {
  Vector3 value;
};

struct IVectorOp {
  virtual ~IVectorOp() = default;
  virtual void Apply(const Float3Holder& input, Float3Holder& output) const = 0;
};

struct ScaleVectorOp : Float3Holder, IVectorOp {
  explicit ScaleVectorOp(Vector3 scale) : Float3Holder{scale} {}
  void Apply(const Float3Holder& input, Float3Holder& output) const override {
    output.value = Vector3::Scale(value, input.value);
  }
};

// Ignores the input: the output becomes the stored vector whatever came in.
struct SetVectorOp : Float3Holder, IVectorOp {
  explicit SetVectorOp(Vector3 vector) : Float3Holder{vector} {}
  void Apply(const Float3Holder&, Float3Holder& output) const override { output.value = value; }
};

}  // namespace halvorn
