"""USDZ for a Blender that was built without it: one still pose, with each material's colour or colour texture."""
import os
import struct
import zipfile

import bpy
import numpy

from . import scene
from .textures import file_image, is_jpeg, texture_path

HEADER = '#usda 1.0\n(\n  defaultPrim = "Model"\n  metersPerUnit = 1\n  upAxis = "Z"\n)\n'


def write_usdz(path, work_dir):
    names = {material: f"Material{number}" for number, material in enumerate(scene.used_materials())}
    textures = {}
    prims = list(mesh_prims(names))
    for material, name in names.items():
        image = colour_texture(material)
        entry = image and textures.setdefault(image, archive_entry(image, len(textures), work_dir))[0]
        prims.append(material_prim(material, name, entry))

    with zipfile.ZipFile(path, "w") as archive:
        add_aligned(archive, "model.usda", f'{HEADER}\ndef Xform "Model"\n{{\n{"".join(prims)}}}\n'.encode())
        for entry, file in textures.values():
            with open(file, "rb") as picture:
                add_aligned(archive, entry, picture.read())


def add_aligned(archive, name, data):
    """The format wants each entry uncompressed, with its data on a multiple of 64 bytes."""
    entry = zipfile.ZipInfo(name)
    padding = -(archive.fp.tell() + 34 + len(name.encode())) % 64
    entry.extra = struct.pack("<HH", 0x1986, padding) + bytes(padding)
    archive.writestr(entry, data)


def archive_entry(image, number, work_dir):
    """The name of a texture in the archive, and its file: only PNG and JPEG may go in."""
    file = bpy.path.abspath(image.filepath)
    if not is_jpeg(file) and not file.lower().endswith(".png"):
        file = file_image(image, texture_path(work_dir, f"usdz_{number}.png")).filepath
    return f"textures/{number}{os.path.splitext(file)[1].lower()}", file


def colour_texture(material):
    """The nearest picture that feeds the material's colour."""
    colour = scene.base_colour(material)
    sockets = [colour] if colour else []
    for socket in sockets:
        for link in socket.links:
            if link.from_node.type == "TEX_IMAGE" and link.from_node.image and link.from_node.image.size[0]:
                return link.from_node.image
            sockets.extend(link.from_node.inputs)
    return None


def listed(rows):
    return "[" + ", ".join("(" + ", ".join(f"{value:.7g}" for value in row) + ")" for row in rows) + "]"


def mesh_prims(material_names):
    """One mesh of triangles for each material of each object, in the world's space."""
    for number, (owner, mesh) in enumerate(scene.evaluated()):
        mesh.calc_loop_triangles()
        points = scene.world_points(owner, mesh)
        corners = scene.read(mesh.loop_triangles, "vertices", numpy.int32, 3)
        loops = scene.read(mesh.loop_triangles, "loops", numpy.int32, 3)
        if owner.matrix_world.determinant() < 0:
            corners, loops = corners[:, ::-1], loops[:, ::-1]
        slots = scene.read(mesh.loop_triangles, "material_index", numpy.int32)
        uv_map = scene.render_map(mesh)
        for slot in numpy.unique(slots):
            used, indices = numpy.unique(corners[slots == slot].ravel(), return_inverse=True)
            lines = [
                f"point3f[] points = {listed(points[used])}",
                f"int[] faceVertexCounts = {[3] * (len(indices) // 3)}",
                f"int[] faceVertexIndices = {indices.tolist()}",
                'uniform token subdivisionScheme = "none"',
            ]
            if uv_map:
                uvs = scene.read(uv_map.data, "uv", numpy.float32, 2)[loops[slots == slot].ravel()]
                lines.append(f'texCoord2f[] primvars:st = {listed(uvs)} (\ninterpolation = "faceVarying"\n)')
            material = owner.material_slots[slot].material if slot < len(owner.material_slots) else None
            if material:
                lines.append(f"rel material:binding = </Model/{material_names[material.original]}>")
            yield prim(f'Mesh "Mesh{number}_{slot}" (\nprepend apiSchemas = ["MaterialBindingAPI"]\n)', lines)


def material_prim(material, name, texture):
    here = f"/Model/{name}"
    colour = scene.base_colour(material)
    red, green, blue, _ = colour.default_value if colour else material.diffuse_color
    diffuse = f".connect = <{here}/Texture.outputs:rgb>" if texture else f" = ({red:.5g}, {green:.5g}, {blue:.5g})"
    parts = [
        f"token outputs:surface.connect = <{here}/Surface.outputs:surface>",
        shader("Surface", "UsdPreviewSurface", f"color3f inputs:diffuseColor{diffuse}", "token outputs:surface"),
    ]
    if texture:
        parts += [
            shader("Place", "UsdPrimvarReader_float2", 'string inputs:varname = "st"', "float2 outputs:result"),
            shader(
                "Texture",
                "UsdUVTexture",
                f"asset inputs:file = @{texture}@",
                f"float2 inputs:st.connect = <{here}/Place.outputs:result>",
                'token inputs:wrapS = "repeat"',
                'token inputs:wrapT = "repeat"',
                "float3 outputs:rgb",
            ),
        ]
    return prim(f'Material "{name}"', parts)


def shader(name, kind, *lines):
    return prim(f'Shader "{name}"', [f'uniform token info:id = "{kind}"', *lines])


def prim(heading, lines):
    return f"def {heading}\n{{\n" + "\n".join(lines) + "\n}\n"
