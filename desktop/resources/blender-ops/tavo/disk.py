"""A full disk. Blender's own writers don't notice one: they leave a cut file, or none, and report success."""
import os
import shutil

FULL = "디스크 공간이 부족해 결과를 다 쓰지 못했어요 — 공간을 비운 뒤 다시 실행해 주세요"
LARGEST_CHUNK = 1024**2


def is_full(folder, error=None, copied=()):
    """A write that failed leaves less room than it had asked for. Some systems write a copied file in one piece."""
    sizes = [os.path.getsize(path) for path in copied if os.path.isfile(path)]
    return "No space left on device" in str(error) or shutil.disk_usage(folder).free < max([LARGEST_CHUNK, *sizes])
