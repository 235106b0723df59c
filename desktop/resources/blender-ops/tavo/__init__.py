"""The steps of a 3D job, one module each. tavo_ops.py puts them in order."""
