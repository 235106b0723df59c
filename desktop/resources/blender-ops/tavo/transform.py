"""Scale, rotation and origin."""
from math import radians

import bpy
from mathutils import Matrix

from . import scene
from .report import log


def apply_transform(scale, rotate_x, rotate_z, origin):
    if (scale, rotate_x, rotate_z, origin) == (1, 0, 0, "keep"):
        return
    tops = [one for one in scene.objects() if not one.parent]
    if bpy.data.actions:
        tops = [common_parent(tops)]

    move(tops, Matrix.Rotation(radians(rotate_z), 4, "Z") @ Matrix.Rotation(radians(rotate_x), 4, "X") @ Matrix.Scale(scale, 4))
    if origin != "keep":
        low, high = scene.bounds()
        anchor = (low + high) / 2
        if origin == "bottom_center":
            anchor[2] = low[2]
        move(tops, Matrix.Translation(-anchor))
    log(f"크기 ×{scale:g} · X {rotate_x}° · Z {rotate_z}° · 원점 {origin}")

    if scene.is_animated():
        log("뼈대(애니메이션)가 있어 변환을 메시에 굳히지 않고 최상위 노드에 적용해 둡니다", "warn")
    else:
        scene.apply_transforms(scene.objects("MESH", "EMPTY"))


def common_parent(tops):
    """Keys overwrite the place of a keyed object, but not that of a parent above it."""
    parent = bpy.data.objects.new("TAVO_root", None)
    bpy.context.scene.collection.objects.link(parent)
    for one in tops:
        one.parent = parent
    return parent


def move(tops, matrix):
    bpy.context.view_layer.update()
    for one in tops:
        one.matrix_world = matrix @ one.matrix_world
