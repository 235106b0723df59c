"""Reading the uploaded model. Whatever paths it names: outside the job's in/ folder nothing exists."""
import json
import os
import re
import shutil
import struct
import unicodedata
from urllib.parse import quote, unquote

import bpy
import numpy

from . import disk, scene
from .report import JobError, log
from .textures import replace_image

COMPANIONS_HINT = " — 함께 쓰는 .bin·텍스처 파일이 빠졌을 수 있어요. 모델과 같은 이름 그대로 함께 골라 주세요"


class Uploads:
    """The files of in/."""

    def __init__(self, folder):
        self.folder = folder
        self._by_name = {name.strip().lower(): os.path.join(folder, name) for name in os.listdir(folder)}

    def holds(self, path):
        # By its text first: to look at a network path would already call on its server.
        folder = os.path.normcase(os.path.dirname(os.path.abspath(path)))
        return folder == os.path.normcase(self.folder) and os.path.isfile(path)

    def find(self, path):
        """The upload that bears the file name of a path on its author's computer."""
        # Short Korean names in the code page of Windows pass for UTF-8.
        names = [file_name(one) for one in (path, path.encode(errors="replace").decode("cp949", "replace"))]
        uploads = (self._by_name.get(unicodedata.normalize("NFC", name).strip().lower()) for name in names)
        return next(filter(None, uploads), None)


def file_name(path):
    return re.split(r"[\\/]", path)[-1]


def import_gltf(path, uploads, work_dir):
    if "bool" not in vars(numpy):
        numpy.bool = bool  # the importer of Blender 3.4 still asks for it
    # Packed, a missing picture could no longer be told from an embedded one.
    bpy.ops.import_scene.gltf(filepath=with_uploaded_companions(path, uploads, work_dir), import_pack_images=False)
    bone_shapes = bpy.data.collections.get("glTF_not_exported")
    if bone_shapes:
        bpy.data.batch_remove(list(bone_shapes.objects))
    # What stands in other scenes of the file is not seen here, but the exporter would write it.
    seen = set(bpy.context.view_layer.objects)
    bpy.data.batch_remove([one for one in bpy.data.objects if one not in seen])


def with_uploaded_companions(path, uploads, work_dir):
    """The glTF file, or a copy that names uploads where it names other files."""
    with open(path, "rb") as source:
        gltf, is_binary = read_gltf_json(source)
        named = [one for kind in ("buffers", "images") for one in gltf.get(kind, []) if names_file(one.get("uri"))]
        if all(uploads.holds(os.path.join(uploads.folder, unquote(one["uri"]))) for one in named):
            return path
        for one in named:
            wanted = unquote(one["uri"])
            found = uploads.find(wanted)
            if not found and "byteLength" in one:
                raise RuntimeError(f"Missing resource, '{one['uri']}'")
            one["uri"] = quote(os.path.relpath(found, work_dir).replace(os.sep, "/") if found else file_name(wanted))
        copy = os.path.join(work_dir, os.path.basename(path))
        with open(copy, "wb") as target:
            write_gltf(target, gltf, source if is_binary else None)
    return copy


def names_file(uri):
    """As the importer decides: what it doesn't decode, it opens."""
    return bool(uri) and not (uri.startswith("data:") and ";base64," in uri)


def read_gltf_json(file):
    """Of a binary file too, whatever its name says: the importer goes by the content as well."""
    if file.read(4) != b"glTF":
        file.seek(0)
        return json.load(file), False
    file.seek(12)
    length, kind = struct.unpack("<I4s", file.read(8))
    if kind != b"JSON":
        raise RuntimeError("Bad GLB: the first chunk is not JSON")
    return json.loads(file.read(length)), True


def write_gltf(target, gltf, binary_rest):
    text = json.dumps(gltf).encode()
    if binary_rest:
        text += b" " * (-len(text) % 4)
        rest = os.fstat(binary_rest.fileno()).st_size - binary_rest.tell()
        target.write(struct.pack("<4sIII4s", b"glTF", 2, 20 + len(text) + rest, len(text), b"JSON"))
    target.write(text)
    if binary_rest:
        shutil.copyfileobj(binary_rest, target)


def import_fbx(path, _uploads, _work_dir):
    try:
        bpy.ops.wm.fbx_import(filepath=path)
        log("FBX: 새 가져오기(wm.fbx_import) 사용")
    except Exception as error:
        log(f"FBX 새 가져오기 실패 → 기존 가져오기로 재시도: {error}", "warn")
        scene.clear()
        bpy.ops.import_scene.fbx(filepath=path, use_image_search=True)


def import_obj(path, uploads, work_dir):
    with open(path, "rb") as file:
        is_misled = any(is_library(line) and misleads(line, uploads) for line in file)
    bpy.ops.wm.obj_import(filepath=with_uploaded_libraries(path, uploads, work_dir) if is_misled else path)


def is_library(line):
    return b"mtllib" in line and line.lstrip(bytes(range(33))).startswith(b"mtllib")


def library_name(line):
    return in_utf8(line).decode().split("mtllib", 1)[1].strip(' \t\r\n"')


def in_utf8(text):
    """Many programs on Korean Windows write its own code page."""
    try:
        text.decode()
        return text
    except UnicodeDecodeError:
        return text.decode("cp949", "replace").encode()


def misleads(line, uploads):
    """Whether a material library is uploaded under another name, lies elsewhere, or is not in UTF-8."""
    name = library_name(line)
    found = uploads.find(name)
    if not found:
        return bool(re.search(r"[\\/:]", name))
    with open(found, "rb") as library:
        text = line + library.read()
    return os.path.basename(found) != name or in_utf8(text) != text


def with_uploaded_libraries(path, uploads, work_dir):
    """A copy of an OBJ file, in UTF-8, that names no material library but copies of uploaded ones."""
    copy = os.path.join(work_dir, os.path.basename(path))
    with open(path, "rb") as source, open(copy, "wb") as target:
        for line in source:
            if not is_library(line):
                target.write(in_utf8(line))
            elif library := uploads.find(library_name(line)):
                name = os.path.basename(library).strip()  # Blender reads none that begins with a blank
                with open(library, "rb") as found, open(os.path.join(work_dir, name), "wb") as translated:
                    translated.writelines(map(in_utf8, found))
                target.write(f"mtllib {name}\n".encode())
    return copy


def import_stl(path, _uploads, _work_dir):
    bpy.ops.wm.stl_import(filepath=path)


IMPORTERS = {".glb": import_gltf, ".gltf": import_gltf, ".fbx": import_fbx, ".obj": import_obj, ".stl": import_stl}


def import_model(name, in_dir, work_dir):
    extension = os.path.splitext(name)[1].lower()
    if extension not in IMPORTERS:
        raise JobError(f"지원하지 않는 형식: {extension}")
    uploads = Uploads(in_dir)
    try:
        IMPORTERS[extension](os.path.join(in_dir, name), uploads, work_dir)
    except Exception as error:
        # Blender ends an operator's error with the place in its own code.
        lines = [line for line in str(error).strip().splitlines() if not line.startswith("Location: ")]
        log(f"가져오기 실패 원문: {lines[-1][:200] if lines else type(error).__name__}", "error")
        if disk.is_full(work_dir, error):
            raise JobError(disk.FULL) from error
        hint = COMPANIONS_HINT if extension in (".gltf", ".obj") else ""
        raise JobError(f"{name} 을(를) 불러오지 못했어요{hint}") from error
    relink_images(uploads)
    if not any(one.data.polygons for one in scene.meshes()):
        raise JobError("표시할 메시가 없는 파일이에요")


def relink_images(uploads):
    """Textures are found among the uploads by name, or removed: an exporter would copy whatever file they name."""
    relinked, missing = 0, []
    for image in list(bpy.data.images):
        if image.packed_file or not image.filepath:
            continue
        if uploads.holds(bpy.path.abspath(image.filepath)) and image.source == "FILE" and image.size[0]:
            continue
        if found := uploads.find(image.filepath):
            # A placeholder that is merely pointed at the file would not be exported.
            replace_image(image, found)
            relinked += 1
        else:
            missing.append(file_name(image.filepath))
            remove_texture(image)
    if relinked:
        log(f"텍스처 {relinked}개를 파일 이름으로 다시 연결")
    if missing:
        log(f"찾지 못한 텍스처 {len(missing)}개: {', '.join(sorted(set(missing))[:6])}", "warn")


def remove_texture(image):
    """With its nodes, so that the material falls back on its plain colour rather than on black."""
    for material in bpy.data.materials:
        for node in scene.nodes_of(material, "TEX_IMAGE"):
            if node.image == image:
                material.node_tree.nodes.remove(node)
    bpy.data.images.remove(image)
