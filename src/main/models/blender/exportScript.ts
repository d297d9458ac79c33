/** Exit code of Blender when the scene has more triangles than allowed. */
export const TOO_HEAVY_CODE = 4;

/** Start of the last line that the script prints after a successful export. */
export const EXPORTED = '[dolva] exported';

/**
 * Script that runs in Blender. It counts the triangles of the scene with all modifiers and copies, and then
 * writes it as GLB.
 */
export const BLENDER_EXPORT_SCRIPT = `
import sys
import bpy

output, budget = sys.argv[sys.argv.index("--") + 1:][:2]

triangles = 0
depsgraph = bpy.context.evaluated_depsgraph_get()
for instance in depsgraph.object_instances:
    shape = instance.object
    if not instance.show_self or shape.type not in {"MESH", "CURVE", "SURFACE", "FONT", "META"}:
        continue
    try:
        mesh = shape.to_mesh()
    except RuntimeError:
        continue
    if mesh is None:
        continue
    mesh.calc_loop_triangles()
    triangles += len(mesh.loop_triangles)
    shape.to_mesh_clear()

print(f"[dolva] triangles {triangles}", flush=True)
if triangles > int(budget):
    print(f"[dolva] too-heavy {triangles}", flush=True)
    sys.exit(${TOO_HEAVY_CODE})

bpy.ops.export_scene.gltf(
    filepath=output,
    export_format="GLB",
    export_apply=True,
    export_yup=True,
    export_extras=True,
    use_visible=True,
)
print(f"${EXPORTED} {output}", flush=True)
`;
