#pragma once
// The models that the unified API offers. Front ends build their forms from exactly these lists, including duplicate
// entries and defaults that are not among the options.
#include "schema/zentile_api_defs/omni_gen/models.h"

extern const OmniGenModelsResponse<OmniGenVideoModelDetails> OMNI_GEN_VIDEO_MODELS_AND_PROVIDERS;
extern const OmniGenModelsResponse<OmniGenImageModelDetails> OMNI_GEN_IMAGE_MODELS_AND_PROVIDERS;
extern const OmniGenModelsResponse<OmniGenAudioModelDetails> OMNI_GEN_AUDIO_MODELS_AND_PROVIDERS;
extern const OmniGenModelsResponse<OmniGenMeshModelDetails> OMNI_GEN_MESH_MODELS_AND_PROVIDERS;
extern const OmniGenModelsResponse<OmniGenSplatModelDetails> OMNI_GEN_SPLAT_MODELS_AND_PROVIDERS;
