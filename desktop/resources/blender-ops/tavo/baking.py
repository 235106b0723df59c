"""Carrying the colours and the fine shape of the original over to the new mesh, as textures."""
import time

import bpy

from . import scene
from .report import log, progress
from .textures import file_image, texture_path

UV_MAP = "TAVO_UV"
GPU_BACKENDS = ("OPTIX", "CUDA", "HIP", "ONEAPI", "METAL")


def bake(source, model, settings, diag, work_dir, with_normal):
    size = settings["size"]
    setup_cycles(settings["device"])
    for material in {slot.material for slot in source.material_slots if slot.material}:
        make_matte(material)
    material = bpy.data.materials.new("TAVO_baked")
    if not material.node_tree:
        material.use_nodes = True
    tree, shader = material.node_tree, scene.nodes_of(material, "BSDF_PRINCIPLED")[0]
    model.data.materials.clear()
    model.data.materials.append(material)
    scene.select([source, model], active=model)

    def bake_texture(name, colour_space, **what):
        node = tree.nodes.active = tree.nodes.new("ShaderNodeTexImage")
        baked = node.image = bpy.data.images.new(name, size, size, alpha=False)
        baked.colorspace_settings.name = colour_space
        run_bake(size, diag, **what)
        node.image = file_image(baked, texture_path(work_dir, f"{name}.png"))
        bpy.data.images.remove(baked)
        node.image.name = name
        return node.outputs["Color"]

    progress("bake", 60, f"색상 굽는 중 ({size}px)")
    colour = bake_texture("TAVO_basecolor", "sRGB", type="DIFFUSE", pass_filter={"COLOR"})
    if with_normal:
        progress("bake", 78, f"노멀 굽는 중 ({size}px)")
        normal = bake_texture("TAVO_normal", "Non-Color", type="NORMAL", normal_space="TANGENT")
        normal_map = tree.nodes.new("ShaderNodeNormalMap")
        tree.links.new(normal, normal_map.inputs["Color"])
        tree.links.new(normal_map.outputs["Normal"], shader.inputs["Normal"])
    tree.links.new(colour, shader.inputs["Base Color"])

    layers = model.data.uv_layers
    for name in [layer.name for layer in layers if layer.name != UV_MAP]:
        layers.remove(layers[name])


def make_matte(material):
    """Metal, glass and unlit materials have no diffuse colour, and would bake black."""
    colour = scene.base_colour(material)
    if not colour:
        return
    tree = material.node_tree
    matte = tree.nodes.new("ShaderNodeBsdfDiffuse")
    matte.inputs["Color"].default_value = colour.default_value
    for link in colour.links:
        tree.links.new(link.from_socket, matte.inputs["Color"])
    # The source's own normal map belongs into the baked one.
    for link in colour.node.inputs["Normal"].links if "Normal" in colour.node.inputs else ():
        tree.links.new(link.from_socket, matte.inputs["Normal"])
    for output in scene.nodes_of(material, "OUTPUT_MATERIAL"):
        tree.links.new(matte.outputs[0], output.inputs["Surface"])


def setup_cycles(device):
    bpy.context.scene.render.engine = "CYCLES"
    cycles = bpy.context.scene.cycles
    cycles.samples = 16
    cycles.device = "CPU"
    cycles.use_denoising = False  # a Blender built without a denoiser bakes black, and says "finished"
    if device == "cpu":
        log("굽기 장치: CPU (사용자 선택)")
        return
    try:
        if gpu := choose_gpu():
            cycles.device = "GPU"
            log(f"굽기 장치: GPU {gpu}")
            return
    except Exception as error:
        log(f"GPU 확인 실패 — CPU 로 굽습니다: {error}", "warn")
    log("굽기 장치: CPU (쓸 수 있는 GPU 없음)")


def choose_gpu():
    """Switches the devices of the first back-end that has any on, and names them."""
    preferences = bpy.context.preferences.addons["cycles"].preferences
    for backend in GPU_BACKENDS:
        try:
            preferences.compute_device_type = backend
        except TypeError:
            continue
        preferences.refresh_devices()
        if names := [device.name for device in preferences.devices if device.type == backend]:
            for device in preferences.devices:
                device.use = device.type == backend
            return f"{backend} — {', '.join(names)}"
    return None


def run_bake(size, diag, **what):
    cycles, begun = bpy.context.scene.cycles, time.monotonic()
    settings = dict(
        what,
        use_selected_to_active=True,
        cage_extrusion=diag * 0.01,
        max_ray_distance=diag * 0.05,
        margin=max(4, size // 128),
        use_clear=True,
    )
    try:
        bpy.ops.object.bake(**settings)
    except RuntimeError as error:
        if cycles.device != "GPU":
            raise
        log(f"GPU 굽기 실패 → CPU 로 다시 굽습니다 ({str(error)[:160]})", "warn")
        cycles.device = "CPU"
        bpy.ops.object.bake(**settings)
    log(f"굽기 {what['type']}: {size}px · {time.monotonic() - begun:.1f}초")
