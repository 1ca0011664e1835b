#include "schema/public/enums/models.h"

CommonModelClass get_model_class(CommonModelType type) {
  using enum CommonModelType;  // the values are in groups, so comparing with the last one of each is enough
  if (type <= Seededit3) return CommonModelClass::Image;
  if (type <= SwitchX) return CommonModelClass::Video;
  if (type <= SeedAudio1p0) return CommonModelClass::Audio;
  if (type <= Rodin2p5Fast) return CommonModelClass::Mesh;
  return CommonModelClass::Splat;
}

InferenceModelType from_common_model_type(CommonModelType type) { return *same_word<InferenceModelType>(type); }
