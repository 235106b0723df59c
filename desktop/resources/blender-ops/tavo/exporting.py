"""Writing the result, in one of five formats."""
import os
from pathlib import Path

import bpy

from . import disk, scene
from .report import JobError, log, progress
from .textures import unpack_to_files
from .usdz import write_usdz


def export_glb(path, _work_dir):
    bpy.ops.export_scene.gltf(
        filepath=path,
        export_format="GLB",
        use_selection=False,
        export_apply=True,
        export_yup=True,
        export_animations=scene.is_animated(),
        export_image_format="AUTO",
    )


def export_fbx(path, _work_dir):
    bpy.ops.export_scene.fbx(
        filepath=path,
        use_selection=False,
        path_mode="COPY",
        embed_textures=True,
        add_leaf_bones=False,
        bake_anim=scene.is_animated(),
        axis_forward="-Z",
        axis_up="Y",
        mesh_smooth_type="FACE",
        use_mesh_modifiers=True,
    )


def export_obj(path, _work_dir):
    bpy.ops.wm.obj_export(
        filepath=path,
        export_selected_objects=False,
        apply_modifiers=True,
        export_materials=True,
        path_mode="COPY",
        forward_axis="NEGATIVE_Z",
        up_axis="Y",
        export_uv=True,
        export_normals=True,
    )


def export_stl(path, _work_dir):
    if scene.has_operator(bpy.ops.wm, "stl_export"):
        bpy.ops.wm.stl_export(filepath=path, apply_modifiers=True, ascii_format=False, forward_axis="Y", up_axis="Z")
    else:
        scene.select(scene.meshes())  # the older exporter complains of every other object
        bpy.ops.export_mesh.stl(
            filepath=path, use_selection=True, use_mesh_modifiers=True, ascii=False, axis_forward="Y", axis_up="Z"
        )
    if scene.used_images():
        log("STL 은 색·텍스처를 담지 못해 형태만 저장돼요", "warn")


def export_usdz(path, work_dir):
    if scene.has_operator(bpy.ops.wm, "usd_export"):
        bpy.ops.wm.usd_export(
            filepath=path, selected_objects_only=False, export_materials=True, export_animation=scene.is_animated()
        )
        return
    write_usdz(path, work_dir)
    if scene.is_animated():
        log("이 Blender 는 USDZ 에 애니메이션을 담지 못해 한 자세만 저장돼요", "warn")


EXPORTERS = {"glb": export_glb, "fbx": export_fbx, "obj": export_obj, "stl": export_stl, "usdz": export_usdz}


def export(name, format, out_dir, work_dir):
    """Gives the files that were written, the model's own first."""
    if format not in EXPORTERS:
        raise JobError(f"지원하지 않는 내보내기 형식: {format}")
    if format in ("obj", "fbx", "usdz"):
        unpack_to_files(work_dir)
    progress("export", 90, f"{format.upper()} 로 내보내는 중")
    EXPORTERS[format](os.path.join(out_dir, f"{name}.{format}"), work_dir)
    copied = [bpy.path.abspath(image.filepath) for image in scene.used_images()] if format == "obj" else []
    if disk.is_full(out_dir, copied=copied):
        raise JobError(disk.FULL)

    files = sorted(path.relative_to(out_dir).as_posix() for path in Path(out_dir).rglob("*") if path.is_file())
    models = [file for file in files if file.lower().endswith(f".{format}")]
    if not models:
        raise JobError("내보내기가 끝났지만 결과 파일이 없어요 — 기록을 확인해 주세요")
    return models + [file for file in files if file not in models]
