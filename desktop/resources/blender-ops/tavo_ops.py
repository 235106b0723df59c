"""One 3D job, run by Blender: blender -b --factory-startup --python-exit-code 3 --python tavo_ops.py -- job.json

It reads only the job's in/ folder and writes only out/ and work/. It runs on Blender 3.4 to 5.2.
"""
import json
import os
import sys
import traceback

sys.dont_write_bytecode = True  # the folder belongs to the installed application
sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))

import bpy

from tavo import disk, scene
from tavo.exporting import export
from tavo.geometry import geometry_steps
from tavo.importing import import_model
from tavo.report import JobError, log, progress, send
from tavo.textures import downscale_textures
from tavo.transform import apply_transform

SETTINGS = sys.argv[sys.argv.index("--") + 1]


def main():
    with open(SETTINGS, encoding="utf-8") as file:
        job = json.load(file)
    work_dir = os.path.join(os.path.dirname(job["out_dir"]), "work")
    os.makedirs(work_dir, exist_ok=True)
    log(f"Blender {bpy.app.version_string}")

    progress("import", 5, f"{job['main']} 불러오는 중")
    scene.clear()
    import_model(job["main"], job["in_dir"], work_dir)
    before = scene.stats()
    log(f"불러옴: {describe(before, scene.dims())}{' · 뼈대 있음' if scene.has_armature() else ''}")

    progress("transform", 15)
    apply_transform(**job["transform"])
    if job["remesh"]["enabled"] or job["uv"]["enabled"]:
        geometry_steps(job, work_dir)
    progress("textures", 85)
    if job["textures"]["max_size"]:
        downscale_textures(job["textures"]["max_size"], work_dir)

    files = export(job["export"]["name"], job["export"]["format"], job["out_dir"], work_dir)
    after, dims = scene.stats(), scene.dims()
    log(f"결과: {describe(after, dims)}")
    progress("done", 100)
    send(t="result", files=files, stats={"before": before, "after": after, "dims": dims})


def describe(stats, dims):
    return "메시 {objects} · 삼각형 {tris:,} · 재질 {materials} · 텍스처 {images} · 크기 {dims}".format(**stats, dims=dims)


try:
    main()
except JobError as error:
    send(t="error", msg=str(error))
    sys.exit(3)
except Exception as error:
    for line in traceback.format_exc().splitlines()[-12:]:
        log(line, "error")
    is_full = disk.is_full(os.path.dirname(SETTINGS), error)
    send(t="error", msg=disk.FULL if is_full else f"작업 중 오류: {type(error).__name__}: {error}"[:400])
    sys.exit(3)
