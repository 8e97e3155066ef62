#pragma once

#include <set>
#include <vector>

#include <GL/gl.h>
#include <GL/glext.h>

struct sglDriver;

// What the OpenGL driver can do. `sgl::initialize` finds it out once; nobody else writes here.
// Before that, everything is as a driver without extensions has it.
namespace sgl {

extern bool s_initialized;
/// The processors draw, no graphics card.
extern bool s_software_driver;

extern int s_num_texture_units;
/// Size of every table with an entry a type of statelet: grows with the texture units.
extern int s_num_statelet_types;
extern int s_num_lights;

extern int s_max_texture_size;
extern bool s_npot_textures;
/// GL_CLAMP where the driver can't clamp to the edge or border.
extern GLenum s_clamp_to_edge_mode;
extern GLenum s_clamp_to_border_mode;
extern float s_max_anisotropy;
extern bool s_generate_mipmap;
extern bool s_texture_lod;
extern bool s_texture_lod_bias;
extern float s_max_lod_bias;
extern bool s_texture_compression;
extern std::set<GLenum> s_compressed_formats;
extern bool s_cube_map;
extern int s_max_cube_map_size;
extern bool s_depth_texture;
extern bool s_shadow;
extern bool s_shadow_ambient;
extern bool s_shadow_funcs;

extern bool s_texenv_add;
extern bool s_texenv_combine;
extern bool s_texenv_crossbar;
extern bool s_texenv_dot3;
extern bool s_envmap_bumpmap;
extern std::vector<int> s_bump_units;
extern std::vector<float> s_bump_matrix;

/// What to enable so that normals keep their length under a uniform scale: GL_RESCALE_NORMAL, or
/// GL_NORMALIZE without it.
extern GLenum s_normal_rescale_mode;
extern bool s_fog_distance;

extern bool s_point_sprite;
extern bool s_point_parameters;
extern float s_point_size_min;
extern float s_point_size_max;
extern float s_point_fade_threshold;

extern bool s_vertex_program;
/// 4 for ARB programs, 1 and 0 for those of one vendor.
extern int s_vertex_program_kind;
extern bool s_fragment_program;
/// 5 for ARB programs, 3 and 2 for those of one vendor.
extern int s_fragment_program_kind;

extern int s_stencil_bits;
/// GL_INCR_WRAP and GL_DECR_WRAP where the driver has them.
extern GLenum s_stencil_incr_op;
extern GLenum s_stencil_decr_op;

/// The driver tells whether anything of what was drawn could be seen.
extern bool s_occlusion_test;
extern bool s_occlusion_query;
extern bool s_pn_triangles;
extern int s_max_pn_tess_level;
extern bool s_framebuffer_objects;

/// For whoever draws with several samples a pixel: lines then count as smooth, and what is
/// transparent covers a share of the samples instead of being sorted and blended.
extern bool s_multisample;
/// Allows the latter.
extern bool s_multisample_alpha;

/// Asks the driver for all of them; a part of `sgl::initialize`.
void readCapabilities(const sglDriver& driver);

} // namespace sgl
