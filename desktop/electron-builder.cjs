/** How the application is packed. The packer finds this file by its name; ".js" in its place would run on Windows instead of it. */
const feed = process.env.TAVO_UPDATE_URL;

module.exports = {
  appId: 'com.tavolabs.desktop',
  files: ['out/main.js', 'out/assets/**', 'resources/icon.{ico,png}'],
  // Outside the archive: Blender reads its script as a plain file.
  extraResources: ['editor', 'blender-ops', 'editor-build.json'].map((name) => ({
    from: `resources/${name}`,
    to: name,
    filter: ['**/*', '!**/*.map'],
  })),
  protocols: [{ name: 'TAVO LABS', schemes: ['tavolabs'] }],
  win: { target: 'nsis', icon: 'resources/icon.png' },
  publish: feed ? { provider: 'generic', url: feed } : null,
};
