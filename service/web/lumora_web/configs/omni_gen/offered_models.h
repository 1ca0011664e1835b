#pragma once
// The models that the unified API offers. Front ends build their forms from these lists as they stand, double entries
// and defaults outside their options included.
#include "schema/zentile_api_defs/omni_gen/models.h"

const OmniGenModelsResponse<OmniGenVideoModelDetails>& offered_video_models();
const OmniGenModelsResponse<OmniGenImageModelDetails>& offered_image_models();
const OmniGenModelsResponse<OmniGenAudioModelDetails>& offered_audio_models();
const OmniGenModelsResponse<OmniGenMeshModelDetails>& offered_mesh_models();
const OmniGenModelsResponse<OmniGenSplatModelDetails>& offered_splat_models();
