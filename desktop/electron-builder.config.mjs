/** How the application is packed after `npm run assemble`. TAVO_UPDATE_URL names where its updates will lie. */
const feed = process.env.TAVO_UPDATE_URL;

export default {
  appId: 'com.tavolabs.desktop',
  files: ['out/main.js', 'out/assets/**', 'resources/icon.{ico,png}'],
  // Outside the archive: Blender reads its script as a plain file.
  extraResources: ['editor', 'blender-ops', 'editor-build.json'].map((name) => ({
    from: `resources/${name}`,
    to: name,
  })),
  protocols: [{ name: 'TAVO LABS', schemes: ['tavolabs'] }],
  win: { target: 'nsis', icon: 'resources/icon.png' },
  publish: feed ? { provider: 'generic', url: feed } : null,
};
