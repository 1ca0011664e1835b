/*
 * Builds the list of Gaussian splat models once at startup and publishes it as a constant. A
 * family of four and one separate model go through the catalogue, and the provider offers all
 * five.
 */
#include "service/web/lumora_web/configs/omni_gen/catalogue.h"

using enum CommonSplatModel;

static OmniGenModelsResponse<OmniGenSplatModelDetails> build_omni_gen_splat_models() {
  Catalogue<OmniGenSplatModelDetails> splats;
  // The four models have the same abilities and differ only in name, so a change to the shared
  // details affects all of them.
  splats.add_family({.model_creator = ModelCreator::WorldLabs,
                     .text_prompt_supported = true,
                     .image_references_supported = true,
                     .image_references_max = 4,
                     .video_reference_supported = true,
                     .panorama_supported = true,
                     .disable_recaption_supported = true},
                    {{.model = Marble1p0, .full_name = "Marble 1.0"},
                     {.model = Marble1p0Draft, .full_name = "Marble 1.0 Draft"},
                     {.model = Marble1p1, .full_name = "Marble 1.1"},
                     {.model = Marble1p1Plus, .full_name = "Marble 1.1 Plus"}});
  // Added outside the family so that it doesn't inherit text prompts, video, panoramas or the
  // limit of 4 images. It takes a single image, and the abilities not named here stay empty.
  splats.add({.model = TripoSplat,
              .model_creator = ModelCreator::Tripo,
              .full_name = "TripoSplat",
              .extra_info = "Reconstructs a 3D Gaussian splat from a single image",
              .extra_info_short = "Image to splat",
              .image_references_supported = true,
              .image_references_max = 1});
  return splats.serving_all();
}

const OmniGenModelsResponse<OmniGenSplatModelDetails> OMNI_GEN_SPLAT_MODELS_AND_PROVIDERS =
    build_omni_gen_splat_models();
