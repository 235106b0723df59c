"""Textures as files: exporters copy those, and miss what is only packed or in memory."""
import os
import re

import bpy
import numpy

from . import scene
from .report import log

SIGNATURES = ((rb"\x89PNG", ".png"), (rb"\xff\xd8\xff", ".jpg"), (rb"RIFF....WEBP", ".webp"))
PACKED_EXT = {
    "JPEG": ".jpg",
    "WEBP": ".webp",
    "TARGA": ".tga",
    "TARGA_RAW": ".tga",
    "BMP": ".bmp",
    "TIFF": ".tif",
    "OPEN_EXR": ".exr",
    "HDR": ".hdr",
}


def texture_path(work_dir, name):
    folder = os.path.join(work_dir, "textures")
    os.makedirs(folder, exist_ok=True)
    return os.path.join(folder, name)


def safe_stem(image):
    return re.sub(r"[^\w-]", "_", os.path.splitext(image.name)[0])[:60] or "tex"


def is_jpeg(path):
    return path.lower().endswith((".jpg", ".jpeg"))


def hand_over(old, new):
    old.user_remap(new)
    bpy.data.images.remove(old)


def replace_image(old, path):
    """Puts the picture of a file in the place of another, under its name."""
    new, name = bpy.data.images.load(path), old.name
    if old.colorspace_settings.name:  # what can't be read as a picture has none
        new.colorspace_settings.name = old.colorspace_settings.name
    new.alpha_mode = old.alpha_mode
    hand_over(old, new)
    new.name = name


def file_image(source, path):
    """A copy of an image's pixels in 8 bits, saved as a file."""
    width, height = source.size
    pixels = numpy.empty(width * height * 4, numpy.float32)
    source.pixels.foreach_get(pixels)
    colour_space = source.colorspace_settings.name
    if source.is_float and not source.colorspace_settings.is_data:
        to_srgb(pixels.reshape(-1, 4))
        colour_space = "sRGB"

    image = bpy.data.images.new(os.path.splitext(os.path.basename(path))[0], width, height, alpha=True)
    image.colorspace_settings.name = colour_space  # before the pixels, which a change of it clears
    image.pixels.foreach_set(pixels)
    image.filepath_raw = path
    image.file_format = "JPEG" if is_jpeg(path) else "PNG"
    image.save(**({"quality": 90} if is_jpeg(path) else {}))
    image.source = "FILE"
    return image


def to_srgb(pixels):
    """Pictures of more than 8 bits are held as linear light, multiplied by their alpha."""
    light = (pixels[:, :3] / numpy.maximum(pixels[:, 3:], 1e-6)).clip(0, 1)
    pixels[:, :3] = numpy.where(light <= 0.0031308, light * 12.92, 1.055 * light ** (1 / 2.4) - 0.055)


def downscale_textures(max_size, work_dir):
    shrunk = 0
    for image in scene.used_images():
        if image.type != "IMAGE" or image.name.startswith("TAVO_"):
            continue
        name, (width, height) = image.name, image.size  # to ask for its size loads it
        if not image.has_data:
            log(f"텍스처 {name} 를 읽지 못해 줄이지 않았어요", "warn")
            continue
        factor = max_size / max(width, height)
        if factor >= 1:
            continue
        small = [max(1, round(side * factor)) for side in (width, height)]
        image.scale(*small)
        extension = ".jpg" if is_jpeg(image.filepath or name) else ".png"
        hand_over(image, file_image(image, texture_path(work_dir, f"{safe_stem(image)}_{shrunk}{extension}")))
        log(f"텍스처 {name}: {width}×{height} → {small[0]}×{small[1]}")
        shrunk += 1
    if not shrunk:
        log(f"줄일 텍스처가 없어요 (전부 {max_size}px 이하)")


def unpack_to_files(work_dir):
    packed = [image for image in scene.used_images() if image.packed_file]
    for number, image in enumerate(packed):
        data = image.packed_file.data
        known = (extension for signature, extension in SIGNATURES if re.match(signature, data, re.DOTALL))
        path = texture_path(work_dir, f"{safe_stem(image)}_p{number}{next(known, PACKED_EXT.get(image.file_format, '.png'))}")
        with open(path, "wb") as file:
            file.write(data)
        replace_image(image, path)
    if packed:
        log(f"포함된 텍스처 {len(packed)}개를 파일로 풀었어요 (내보내기가 텍스처를 복사할 수 있게)")
