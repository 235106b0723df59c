"""Joining the meshes into one, then remeshing, unwrapping and baking it."""
from math import radians

import bpy
import numpy

from . import scene
from .baking import UV_MAP, bake
from .remeshing import remesh
from .report import JobError, log, progress


def geometry_steps(job, work_dir):
    if scene.is_animated():
        raise JobError("뼈대·애니메이션이 있는 모델은 리메시·UV 펼치기를 할 수 없어요 — 크기·방향·텍스처·형식 변환은 돼요")
    remeshes, bakes = job["remesh"]["enabled"], job["bake"]["enabled"]
    low, high = scene.bounds()
    diag = float(numpy.linalg.norm(high - low))

    progress("prepare", 25, "메시 합치는 중")
    model = join_meshes()
    source = copy_as_bake_source(model) if bakes else None
    if remeshes:
        progress("remesh", 30, "리메시 중")
        remesh(model, job["remesh"], diag)
        bpy.ops.object.shade_smooth()
    progress("uv", 50, "UV 펼치는 중")
    unwrap(model, job["uv"], keeps_old=not (bakes or remeshes))

    if bakes:
        bake(source, model, job["bake"], diag, work_dir, with_normal=job["bake"]["normal"] and remeshes)
        bpy.data.objects.remove(source)
    elif remeshes:
        model.data.materials.clear()
        log("리메시 뒤 굽지 않아 원래 색·텍스처가 사라졌어요 — 유지하려면 '텍스처 굽기'를 켜 주세요", "warn" if bpy.data.materials else "info")


def join_meshes():
    parts = scene.meshes()
    scene.apply_transforms(parts)
    for part in parts:
        part.parent = None
    shared_map = name_render_maps_alike(parts)
    if len(parts) > 1:
        bpy.ops.object.join()
    model = parts[0]
    model.name = "TAVO_model"
    if shared_map:
        model.data.uv_layers[shared_map].active_render = True
    return model


def name_render_maps_alike(parts):
    """Joining matches UV maps by name. Gives that name, if any part has a map."""
    mapped = [part.data for part in parts if scene.render_map(part.data)]
    name = scene.render_map(mapped[0]).name if mapped else None
    for mesh in mapped:
        namesake = mesh.uv_layers.get(name)
        if namesake and not namesake.active_render:
            namesake.name = f"{name}_2"
        scene.render_map(mesh).name = name
    return name


def copy_as_bake_source(model):
    source = model.copy()
    source.data = model.data.copy()
    source.name = "TAVO_bake_source"
    bpy.context.scene.collection.objects.link(source)
    return source


def unwrap(model, settings, keeps_old):
    if namesake := model.data.uv_layers.get(UV_MAP):  # of a model that was here before
        namesake.name = f"{UV_MAP}_old"
    old = scene.render_map(model.data)
    old_name = old.name if old and keeps_old else None
    if not model.data.uv_layers.new(name=UV_MAP):
        raise JobError("UV 맵을 더 만들 수 없어요 (최대 8개)")
    model.data.uv_layers.active = model.data.uv_layers[UV_MAP]

    scene.select([model])
    bpy.ops.object.mode_set(mode="EDIT")
    bpy.ops.mesh.select_all(action="SELECT")
    bpy.ops.uv.smart_project(
        angle_limit=radians(settings["angle_limit"]),
        island_margin=settings["margin"],
        correct_aspect=True,
        scale_to_bounds=False,
    )
    bpy.ops.object.mode_set(mode="OBJECT")

    shown = model.data.uv_layers[old_name or UV_MAP]
    shown.active_render = True
    model.data.uv_layers.active = shown  # the one that OBJ files get
    if old_name:
        log(f"UV 펼치기: 새 맵 {UV_MAP} 추가 (기존 '{old_name}' 가 계속 렌더 UV — 굽지 않아 텍스처를 옮기지 않았어요)")
    else:
        log(f"UV 펼치기: 새 맵 {UV_MAP}")
