"""What the script tells the application: one line each, "TAVO:" and a JSON object."""
import json


class JobError(Exception):
    """A failure whose sentence the user reads as it is."""


def send(**message):
    # Blender leaves lines of its own unfinished. ASCII passes every code page.
    print("\nTAVO:" + json.dumps(message), flush=True)


def progress(step, pct, msg=None):
    send(t="progress", step=step, pct=pct, msg=msg)


def log(msg, level="info"):
    send(t="log", level=level, msg=msg)
