/*
 * Builds the list of 3D mesh models and publishes it as a constant. Two functions fill one
 * catalogue: the first groups models by creator, the second by the abilities they share. Each
 * entry states what sets it apart, and the shared details fill the rest. All added models are then
 * listed under the provider, in the order in which they were added.
 */
#include "service/web/lumora_web/configs/omni_gen/catalogue.h"

using enum CommonMeshModel;
using enum CommonMeshOutputType;
using Meshes = Catalogue<OmniGenMeshModelDetails>;

// These vectors have to stay above the constant at the end of the file. Variables in one file are
// initialized in the order of their definitions, so building the list earlier would copy vectors
// that don't exist yet. Both names share one declaration, which works because both deduce the same
// element type.
static const std::vector normal_or_geometry{Normal, Geometry}, all_output_types{Normal, LowPoly, Geometry};
static const std::vector both_polygons{CommonPolygonType::Triangle, CommonPolygonType::Quad};

static void hunyuan_mesh_models(Meshes& meshes) {
  // Only the creator is shared, because the inputs vary too much: some models take images, one
  // takes sketches, and the last two take an existing mesh. A shared flag would reach each entry
  // that doesn't set it. With image input in the shared details, the Sketch, Part and Smart
  // Topology entries would each need an explicit false. What is left out here stays empty, as with
  // the polygon types of 3.1 Pro, which Hunyuan 3D 3 does have.
  meshes.add_family({.model_creator = ModelCreator::Tencent},
                    {{.model = Hunyuan3d2p0,
                      .full_name = "Hunyuan 3D 2.0",
                      .image_input_supported = true,
                      .mesh_output_types = normal_or_geometry},
                     {.model = Hunyuan3d2p1,
                      .full_name = "Hunyuan 3D 2.1",
                      .image_input_supported = true,
                      .mesh_output_types = normal_or_geometry},
                     {.model = Hunyuan3d3,
                      .full_name = "Hunyuan 3D 3",
                      .text_prompt_supported = true,
                      .image_input_supported = true,
                      .multi_view_supported = true,
                      .mesh_output_types = all_output_types,
                      .polygon_types = both_polygons,
                      .face_count_supported = true,
                      .pbr_supported = true},
                     {.model = Hunyuan3d3Sketch,
                      .full_name = "Hunyuan 3D 3 Sketch",
                      .text_prompt_supported = true,
                      .sketch_input_supported = true,
                      .face_count_supported = true,
                      .pbr_supported = true},
                     {.model = Hunyuan3d3p1Pro,
                      .full_name = "Hunyuan 3D 3.1 Pro",
                      .text_prompt_supported = true,
                      .image_input_supported = true,
                      .multi_view_supported = true,
                      .mesh_output_types = normal_or_geometry,
                      .face_count_supported = true,
                      .pbr_supported = true},
                     {.model = Hunyuan3d3p1Rapid,
                      .full_name = "Hunyuan 3D 3.1 Rapid",
                      .extra_info_short = "Fast",
                      .text_prompt_supported = true,
                      .image_input_supported = true,
                      .mesh_output_types = normal_or_geometry,
                      .pbr_supported = true},
                     {.model = Hunyuan3d3p1Part,
                      .full_name = "Hunyuan 3D 3.1 Part",
                      .extra_info = "Splits an existing 3D mesh into semantically meaningful parts",
                      .extra_info_short = "Mesh splitting",
                      .mesh_input_supported = true},
                     {.model = Hunyuan3d3p1SmartTopology,
                      .full_name = "Hunyuan 3D 3.1 Smart Topology",
                      .extra_info = "Retopologizes an existing 3D mesh into a cleaner, more efficient topology",
                      .extra_info_short = "Retopology",
                      .mesh_input_supported = true,
                      .polygon_types = both_polygons}});
}

static void other_mesh_models(Meshes& meshes) {
  // The creator is the one thing these models don't share, so each entry names its own.
  // Inheritance works on any field after the model, so a family can be held together by abilities
  // instead. Text, image, PBR and the texture toggle reach all three; Rodin 2.5 Fast adds only
  // output types and so has no value for polygon types or face count.
  meshes.add_family({.text_prompt_supported = true,
                     .image_input_supported = true,
                     .pbr_supported = true,
                     .texture_toggle_supported = true},
                    {{.model = Tripo3dH3p1,
                      .model_creator = ModelCreator::Tripo,
                      .full_name = "Tripo3D H3.1",
                      .multi_view_supported = true,
                      .mesh_output_types = normal_or_geometry,
                      .polygon_types = both_polygons,
                      .face_count_supported = true,
                      .texture_quality_supported = true,
                      .geometry_quality_supported = true},
                     {.model = MeshyV6,
                      .model_creator = ModelCreator::Meshy,
                      .full_name = "Meshy 6",
                      .mesh_output_types = all_output_types,
                      .polygon_types = both_polygons,
                      .face_count_supported = true},
                     {.model = Rodin2p5Fast,
                      .model_creator = ModelCreator::Deemos,
                      .full_name = "Rodin 2.5 Fast",
                      .extra_info_short = "Fast",
                      .mesh_output_types = normal_or_geometry}});
}

static OmniGenModelsResponse<OmniGenMeshModelDetails> build_omni_gen_mesh_models() {
  Meshes meshes;
  // Comes first so that the eight Hunyuan models lead the published list, followed by the three
  // others.
  hunyuan_mesh_models(meshes);
  other_mesh_models(meshes);
  // Every model added above is also offered by the provider, so a new entry needs no second
  // registration.
  return meshes.serving_all();
}

const OmniGenModelsResponse<OmniGenMeshModelDetails> OMNI_GEN_MESH_MODELS_AND_PROVIDERS = build_omni_gen_mesh_models();
