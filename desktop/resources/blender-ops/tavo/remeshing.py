"""New faces for a model: from voxels, or as even quads."""
import bpy

from . import scene
from .report import JobError, log, progress

# The quad remesher takes only closed meshes, so voxels close them first: the diagonal in so many steps.
CLOSING_STEPS = (256, 160, 100, 64, 40, 24)


def remesh(model, settings, diag):
    scene.select([model])
    if settings["mode"] == "voxel":
        remesh_by_voxels(model, diag / settings["voxel_detail"])
    else:
        remesh_as_quads(model, settings["target_faces"], diag)


def faces(model):
    return len(model.data.polygons)


def voxelize(model, size):
    """Of faces without thickness nothing may be left."""
    model.data.remesh_voxel_size = size
    try:
        bpy.ops.object.voxel_remesh()
    except RuntimeError as error:
        # So says Blender 5 when nothing is left, and keeps the faces.
        if "failed to create mesh" not in str(error):
            raise
        model.data.clear_geometry()


def remesh_by_voxels(model, size):
    before = faces(model)
    voxelize(model, size)
    if not faces(model):
        raise JobError("보셀 리메시 결과가 비었어요 — 두께 없는 면(판)으로 된 모델이에요. '쿼드' 방식으로 바꾸거나 세밀도를 높여 다시 시도해 주세요")
    log(f"보셀 리메시: 면 {before:,} → {faces(model):,} (보셀 크기 {size:.5g})")


def remesh_as_quads(model, target, diag):
    before, base = faces(model), model.data.copy()
    for steps in CLOSING_STEPS:
        if try_quads(model, target, diag, steps):
            log(f"쿼드 리메시: 면 {before:,} → {faces(model):,} (목표 {target:,}, 보셀 대각선/{steps})")
            break
        attempt, model.data = model.data, base.copy()
        bpy.data.meshes.remove(attempt)
    else:
        decimate(model, target)
    bpy.data.meshes.remove(base)


def try_quads(model, target, diag, steps):
    voxelize(model, diag / steps)
    closed = faces(model)
    if not closed:
        log(f"보셀로 닫기 결과가 비었어요 (대각선/{steps}) — 두께 없는 면일 수 있어 다음 단계로")
        return False
    attempt = f"(보셀 대각선/{steps}, 면 {closed:,})"
    progress("remesh", 35, f"쿼드 리메시 시도 {attempt}")
    try:
        outcome = bpy.ops.object.quadriflow_remesh(
            mode="FACES",
            target_faces=target,
            use_preserve_sharp=False,
            use_preserve_boundary=False,
            use_mesh_symmetry=False,
            smooth_normals=False,
            seed=0,
        )
    except RuntimeError:
        outcome = set()
    # It also says "finished" when it has refused.
    if "FINISHED" in outcome and faces(model) not in (0, closed):
        return True
    log(f"쿼드 리메시 거절 {attempt} — 더 성기게 다시 시도")
    return False


def decimate(model, target):
    before, triangles = faces(model), scene.count_triangles(model.data)
    if triangles <= target:
        log(f"쿼드 리메시가 모두 거절됐고 이미 목표보다 가벼워(삼각형 {triangles:,}) 형태를 그대로 둡니다", "warn")
        return
    if model.data.shape_keys:
        model.shape_key_clear()  # no modifier can be applied over them
    modifier = model.modifiers.new("TAVO_decimate", "DECIMATE")
    modifier.ratio = max(0.0001, target / triangles)
    bpy.ops.object.modifier_apply(modifier=modifier.name)
    log(f"쿼드 리메시가 모두 거절돼 원래 메시를 줄였어요: 면 {before:,} → {faces(model):,} (삼각형으로 남음)", "warn")
