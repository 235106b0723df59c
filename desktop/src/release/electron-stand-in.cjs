/**
 * Stands in for Electron: laid into an unpacked application as its package "electron" and run with the folder of its
 * resources, it starts that application without a window, and prints what the window and the network are asked for.
 */
const anything = new Proxy(() => {}, {
  get: (_target, name) => (name === 'then' || typeof name === 'symbol' ? undefined : anything),
  apply: () => anything,
  construct: () => anything,
});
const withRest = (own) => new Proxy(own, { get: (_target, name) => own[name] ?? anything });
const print = (what) => console.log(JSON.stringify(what));

const { productName, version } = require('../../package.json');
exports.app = withRest({
  isPackaged: true,
  userAgentFallback: `Mozilla/5.0 ${productName.replaceAll(' ', '')}/${version} Chrome/1.0 Electron/1.0 Safari/1`,
  getVersion: () => version,
  getPath: () => process.env.TAVO_USER_DATA,
  requestSingleInstanceLock: () => true,
  whenReady: async () => {},
});
exports.BrowserWindow = BrowserWindow;
function BrowserWindow() {
  return withRest({ loadURL: async (url) => print({ url, userAgent: exports.app.userAgentFallback }) });
}
exports.net = {
  request({ protocol, hostname, path }) {
    print({ update: `${protocol}//${hostname}${path}` });
    return anything;
  },
};
exports.ClipboardItem = exports.clipboard = exports.dialog = exports.Menu = anything;
exports.nativeImage = exports.safeStorage = exports.session = exports.shell = exports.Tray = anything;

process.resourcesPath = process.argv[2];
Object.defineProperty(process, 'versions', { value: { ...process.versions, electron: '1.0' } });
import('../../out/main.js');
