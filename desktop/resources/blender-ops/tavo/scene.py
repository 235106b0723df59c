"""Looking at the scene, and what several steps do to it."""
import bpy
import numpy
from mathutils import Matrix


def has_operator(group, name):
    return name in dir(group)  # hasattr is true for any name


def clear():
    data = bpy.data
    for kind in (data.objects, data.meshes, data.materials, data.images, data.cameras, data.lights, data.armatures, data.actions):
        data.batch_remove(list(kind))


def objects(*types):
    return [one for one in bpy.context.scene.objects if not types or one.type in types]


def meshes():
    return objects("MESH")


def has_armature():
    return bool(objects("ARMATURE"))


def is_animated():
    return has_armature() or bool(bpy.data.actions)


def used_materials():
    slots = (slot for mesh in meshes() for slot in mesh.material_slots)
    return list(dict.fromkeys(slot.material for slot in slots if slot.material))


def nodes_of(material, type):
    return [node for node in material.node_tree.nodes if node.type == type] if material.node_tree else []


def used_images():
    nodes = (node for material in used_materials() for node in nodes_of(material, "TEX_IMAGE"))
    return list(dict.fromkeys(node.image for node in nodes if node.image))


def base_colour(material):
    """The input that gives a material its colour, whether it is lit or not."""
    for type, name in (("BSDF_PRINCIPLED", "Base Color"), ("EMISSION", "Color")):
        for node in nodes_of(material, type):
            return node.inputs[name]
    return None


def read(items, field, dtype, width=1):
    """One field of all items of a collection, in one transfer."""
    values = numpy.empty(len(items) * width, dtype)
    items.foreach_get(field, values)
    return values.reshape(-1, width) if width > 1 else values


def render_map(mesh):
    return next((layer for layer in mesh.uv_layers if layer.active_render), None)


def count_triangles(mesh):
    return len(mesh.loops) - 2 * len(mesh.polygons)


def evaluated():
    """Each mesh object with its mesh as it is seen, after modifiers and pose. The mesh lasts until the next one."""
    bpy.context.view_layer.update()
    graph = bpy.context.evaluated_depsgraph_get()
    for one in meshes():
        seen = one.evaluated_get(graph)
        yield seen, seen.to_mesh()
        seen.to_mesh_clear()


def world_points(owner, mesh):
    matrix = numpy.array(owner.matrix_world)
    return read(mesh.vertices, "co", numpy.float32, 3) @ matrix[:3, :3].T + matrix[:3, 3]


def bounds():
    """The lowest and the highest corner. By the vertices: the boxes of turned parts are too large."""
    clouds = (world_points(owner, mesh) for owner, mesh in evaluated() if mesh.vertices)
    corners = numpy.array([corner for points in clouds for corner in (points.min(0), points.max(0))] or [(0, 0, 0)])
    return corners.min(0), corners.max(0)


def dims():
    low, high = bounds()
    return [round(float(side), 4) for side in high - low]


def stats():
    counts = [(count_triangles(mesh), len(mesh.vertices)) for _, mesh in evaluated()]
    return {
        "tris": sum(tris for tris, _ in counts),
        "verts": sum(verts for _, verts in counts),
        "objects": len(counts),
        "materials": len(used_materials()),
        "images": len(used_images()),
    }


def select(chosen, active=None):
    bpy.context.view_layer.update()
    for one in bpy.context.view_layer.objects:
        one.select_set(False)
    for one in chosen:
        one.hide_viewport = False
        one.hide_set(False)
        one.select_set(True)
    bpy.context.view_layer.objects.active = active or chosen[0]


def apply_transforms(chosen):
    """Moves the objects' places into their meshes, and leaves them selected."""
    select(chosen)
    bpy.ops.object.make_single_user(type="SELECTED_OBJECTS", object=True, obdata=True)
    # By whole matrices: a turned part under an unevenly scaled parent is skewed, which no object's own values can say.
    applied = set(chosen)
    old = {one: one.matrix_world.copy() for one in objects()}
    new = {one: Matrix() if one in applied else old[one] for one in old}
    for one in old:
        if one.parent:
            kept = Matrix() if one in applied else old[one.parent] @ one.matrix_parent_inverse
            one.matrix_parent_inverse = new[one.parent].inverted_safe() @ kept
    for one in chosen:
        one.matrix_basis = Matrix()
        if one.type == "MESH":
            one.data.transform(old[one], shape_keys=True)
            if old[one].determinant() < 0:
                one.data.flip_normals()
