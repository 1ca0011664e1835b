/*
 * Gives the model rows external linkage, so that other code can name a row while its address, keys
 * and price stay in a .cpp file. A const object at namespace scope has internal linkage by
 * default. A file that defines a row must therefore include this header first, or the row stays
 * private to that file and uses elsewhere fail to link. In the names, p stands for a decimal
 * point: gpt_image_1p5_edit_image has the address fal-ai/gpt-image-1.5/edit.
 */
#pragma once
// The models that fal runs for us, with one row for each way to call a model. To add one, declare its name here and
// define the row, with its address, keys and price, in fal_models/.
#include "api_clients/fal_client/fal_input.h"

namespace fal_models {

// Images: fal_models/images.cpp
extern const FalModel flux_1_dev_text_to_image, flux_1_dev_edit_image, flux_1_schnell_text_to_image,
    flux_1_schnell_edit_image, flux_pro_11_text_to_image, flux_pro_11_ultra_text_to_image, flux_pro_kontext_max_edit,
    flux_pro_1_infill, flux_dev_juggernaut_infill;
// The byok rows differ from their plain counterparts in more than the address: they require an
// OpenAI key from the caller, as well as a size and a quality, and have a price function of their
// own.
extern const FalModel gpt_image_1_text_to_image, gpt_image_1_edit_image, gpt_image_1_byok_text_to_image,
    gpt_image_1_byok_edit_image, gpt_image_1p5_text_to_image, gpt_image_1p5_edit_image, gpt_image_2_text_to_image,
    gpt_image_2_edit_image, gpt_image_2p5_flare_text_to_image, gpt_image_2p5_flare_edit_image,
    gpt_image_2p5_sunburst_text_to_image, gpt_image_2p5_sunburst_edit_image;
// The gemini_25_flash rows have one price per image, while the price of the nano_banana rows also
// depends on the resolution.
extern const FalModel gemini_25_flash_text_to_image, gemini_25_flash_edit, nano_banana_2_text_to_image,
    nano_banana_2_edit_image, nano_banana_pro_text_to_image, nano_banana_pro_edit_image;
// The Seedream versions accept different automatic sizes, so a size that is valid for one row can
// be invalid for the next.
extern const FalModel seedream_4_text_to_image, seedream_4_edit_image, seedream_4p5_text_to_image,
    seedream_4p5_edit_image, seedream_5_lite_text_to_image, seedream_5_lite_edit_image, seededit_3_edit;
// The two image_angle rows share a step that brings the horizontal angle into the range from 0 to
// 360 degrees.
extern const FalModel qwen_image_edit, flux_2_lora_edit_image_angle, qwen_edit_2511_edit_image_angle,
    rembg_remove_background;

// Videos: fal_models/videos.cpp
extern const FalModel veo_2_text_to_video, veo_2_image_to_video;
extern const FalModel veo_3_text_to_video, veo_3_image_to_video, veo_3_fast_text_to_video, veo_3_fast_image_to_video;
extern const FalModel veo_3p1_text_to_video, veo_3p1_image_to_video, veo_3p1_first_last_frame_to_video,
    veo_3p1_reference_to_video, veo_3p1_extend_video;
extern const FalModel veo_3p1_fast_text_to_video, veo_3p1_fast_image_to_video, veo_3p1_fast_first_last_frame_to_video,
    veo_3p1_fast_reference_to_video, veo_3p1_fast_extend_video;
extern const FalModel veo_3p1_lite_text_to_video, veo_3p1_lite_image_to_video, veo_3p1_lite_first_last_frame_to_video;
extern const FalModel kling_1p6_pro_text_to_video, kling_1p6_pro_image_to_video, kling_1p6_pro_elements_to_video,
    kling_2p1_pro_image_to_video, kling_2p1_master_image_to_video, kling_2p5_turbo_pro_text_to_video,
    kling_2p5_turbo_pro_image_to_video, kling_2p6_pro_text_to_video, kling_2p6_pro_image_to_video,
    kling_3p0_pro_text_to_video, kling_3p0_pro_image_to_video, kling_3p0_standard_text_to_video,
    kling_3p0_standard_image_to_video;
extern const FalModel seedance_1_lite_image_to_video, seedance_1_pro_image_to_video, seedance_1p5_pro_text_to_video,
    seedance_1p5_pro_image_to_video;
extern const FalModel sora_2_text_to_video, sora_2_pro_text_to_video, sora_2_image_to_video, sora_2_pro_image_to_video;
extern const FalModel minimax_h3_text_to_video, minimax_h3_image_to_video, minimax_h3_reference_to_video;
extern const FalModel vidu_q3_text_to_video, vidu_q3_turbo_text_to_video, vidu_q3_image_to_video,
    vidu_q3_turbo_image_to_video, vidu_q3_reference_to_video, vidu_q3_reference_to_video_mix;
extern const FalModel flux_3_text_to_video, flux_3_image_to_video, flux_3_first_last_frame_to_video,
    flux_3_draft_text_to_video, flux_3_draft_image_to_video, flux_3_draft_first_last_frame_to_video;

// Meshes, splats and audio: fal_models/meshes_and_audio.cpp
extern const FalModel hunyuan3d_2p0_image_to_mesh, hunyuan3d_2p1_image_to_mesh, hunyuan3d_3_text_to_mesh,
    hunyuan3d_3_image_to_mesh, hunyuan3d_3_sketch_to_mesh, hunyuan3d_3p1_pro_text_to_mesh,
    hunyuan3d_3p1_pro_image_to_mesh, hunyuan3d_3p1_rapid_text_to_mesh, hunyuan3d_3p1_rapid_image_to_mesh,
    hunyuan3d_3p1_part, hunyuan3d_3p1_smart_topology;
// The meshy and rodin rows have a fixed price. The tripo3d price grows with the texture, geometry
// and quad options.
extern const FalModel meshy_6_text_to_mesh, meshy_6_image_to_mesh, rodin_2p5_fast_text_to_mesh,
    rodin_2p5_fast_image_to_mesh, tripo3d_h3p1_text_to_mesh, tripo3d_h3p1_image_to_mesh, tripo3d_h3p1_multiview_to_mesh;
extern const FalModel triposplat_image_to_splat, seed_audio_1p0;

// Rows for the per-model API. They use the same addresses as the rows above, but send other keys or another order of
// keys.
namespace per_model_endpoints {
// These names repeat names of the enclosing namespace and hide them inside this one, so write the
// namespace out when choosing a row. For example, hunyuan3d_3_sketch_to_mesh here puts the prompt
// before the image, also takes generate_type and polygon_type, and has no price function, unlike
// the outer row with the same address.
extern const FalModel veo_2_image_to_video, veo_3_image_to_video, veo_3_fast_image_to_video, veo_3p1_text_to_video,
    veo_3p1_image_to_video, veo_3p1_first_last_frame_to_video, veo_3p1_fast_text_to_video, veo_3p1_fast_image_to_video,
    veo_3p1_fast_first_last_frame_to_video, kling_1p6_pro_image_to_video, hunyuan3d_3_sketch_to_mesh;
}  // namespace per_model_endpoints

}  // namespace fal_models
