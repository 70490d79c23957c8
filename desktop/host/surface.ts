import type * as Electron from 'electron'

/**
 * Used with satisfies, this rejects a name that T lacks: 'getPaths' among the app's members would
 * not compile, while 'getPath' does. It can't tell that a name is absent from the list, so whoever
 * makes the shell use a new member has to add it by hand.
 */
type Keys<T> = readonly (keyof T)[]

/**
 * Every member of the desktop host that the shell uses. The compiler holds the list against the real
 * module's types, and a test holds it against the stand-in.
 */
export const MEMBERS = {
  app: [
    'exit',
    'focus',
    'getLocale',
    'getPath',
    'getPreferredSystemLanguages',
    'getVersion',
    'isInApplicationsFolder',
    'isPackaged',
    'isReady',
    'moveToApplicationsFolder',
    'name',
    'dock',
    'quit',
    'requestSingleInstanceLock',
    'setAsDefaultProtocolClient',
    'setPath',
    'whenReady',
  ] satisfies Keys<Electron.App>,
  browserWindow: [
    'center',
    'close',
    'flashFrame',
    'focus',
    'getBounds',
    'hide',
    'isDestroyed',
    'isFocused',
    'isFullScreen',
    'isMinimized',
    'isVisible',
    'loadFile',
    'loadURL',
    'minimize',
    'removeListener',
    'removeMenu',
    'restore',
    'setContentProtection',
    'setFullScreen',
    'setOverlayIcon',
    'show',
    'webContents',
  ] satisfies Keys<Electron.BrowserWindow>,
  webContents: [
    'debugger',
    'downloadURL',
    'executeJavaScript',
    'forcefullyCrashRenderer',
    'getURL',
    'getZoomFactor',
    'getZoomLevel',
    'isCrashed',
    'isDestroyed',
    'isLoadingMainFrame',
    'mainFrame',
    'navigationHistory',
    'redo',
    'reload',
    'replaceMisspelling',
    'send',
    'session',
    'setWindowOpenHandler',
    'setZoomFactor',
    'setZoomLevel',
    'undo',
  ] satisfies Keys<Electron.WebContents>,
  frame: ['frameTreeNodeId', 'parent', 'url'] satisfies Keys<Electron.WebFrameMain>,
  debugger: ['attach', 'detach', 'isAttached', 'sendCommand'] satisfies Keys<Electron.Debugger>,
  history: ['canGoBack', 'canGoForward', 'goBack', 'goForward'] satisfies Keys<Electron.NavigationHistory>,
  session: [
    'addWordToSpellCheckerDictionary',
    'closeAllConnections',
    'flushStorageData',
    'setDisplayMediaRequestHandler',
    'setPermissionCheckHandler',
    'setPermissionRequestHandler',
    'webRequest',
  ] satisfies Keys<Electron.Session>,
  webRequest: ['onBeforeSendHeaders', 'onErrorOccurred'] satisfies Keys<Electron.WebRequest>,
  download: [
    'cancel',
    'canResume',
    'getFilename',
    'getReceivedBytes',
    'getState',
    'getTotalBytes',
    'getURL',
    'resume',
    'setSavePath',
  ] satisfies Keys<Electron.DownloadItem>,
  tray: [
    'isDestroyed',
    'popUpContextMenu',
    'setContextMenu',
    'setImage',
    'setTitle',
    'setToolTip',
  ] satisfies Keys<Electron.Tray>,
  image: ['isEmpty', 'setTemplateImage', 'toDataURL'] satisfies Keys<Electron.NativeImage>,
  menu: ['popup'] satisfies Keys<Electron.Menu>,
  contextBridge: ['exposeInMainWorld'] satisfies Keys<Electron.ContextBridge>,
  ipcRenderer: ['invoke', 'on', 'send'] satisfies Keys<Electron.IpcRenderer>,
  desktopCapturer: ['getSources'] satisfies Keys<Electron.DesktopCapturer>,
  dialog: ['showMessageBox', 'showMessageBoxSync'] satisfies Keys<Electron.Dialog>,
  ipcMain: ['handle', 'on'] satisfies Keys<Electron.IpcMain>,
  nativeTheme: ['shouldUseDarkColors'] satisfies Keys<Electron.NativeTheme>,
  net: ['fetch', 'isOnline', 'request'] satisfies Keys<Electron.Net>,
  powerMonitor: ['getSystemIdleTime'] satisfies Keys<Electron.PowerMonitor>,
  protocol: ['handle', 'registerSchemesAsPrivileged'] satisfies Keys<Electron.Protocol>,
  safeStorage: [
    'decryptStringAsync',
    'encryptStringAsync',
    'isAsyncEncryptionAvailable',
  ] satisfies Keys<Electron.SafeStorage>,
  screen: ['getAllDisplays'] satisfies Keys<Electron.Screen>,
  shell: ['openExternal', 'openPath', 'showItemInFolder'] satisfies Keys<Electron.Shell>,
  systemPreferences: ['askForMediaAccess', 'getMediaAccessStatus'] satisfies Keys<Electron.SystemPreferences>,
}

type Parts = {
  host: typeof Electron
  window: Electron.BrowserWindow
  tray: Electron.Tray
  download: Electron.DownloadItem
}

/**
 * One listener serves all the subscriptions, because what counts is whether on accepts the name,
 * not what happens when the event comes.
 */
const nothing = () => {}

/** Every event that the shell waits for, by really subscribing. */
export function subscribeToAll({ host, window, tray, download }: Parts) {
  // The calls are written out instead of looped over a list, since Electron declares on with one
  // overload per event and a union of names would match none of them. If one call throws, those
  // after it don't run, so a failure shows the first unknown name and there may be more.
  host.app.on('activate', nothing)
  host.app.on('before-quit', nothing)
  host.app.on('browser-window-focus', nothing)
  host.app.on('open-url', nothing)
  host.app.on('second-instance', nothing)
  host.app.on('window-all-closed', nothing)
  host.autoUpdater.on('before-quit-for-update', nothing)
  host.autoUpdater.on('update-downloaded', nothing)
  host.powerMonitor.on('resume', nothing)
  // This is the session module's default session, reached through the host, whereas the session
  // group in MEMBERS is checked on the window's own webContents.
  host.session.defaultSession.on('will-download', nothing)
  window.on('app-command', nothing)
  window.on('blur', nothing)
  window.on('close', nothing)
  window.on('closed', nothing)
  window.on('focus', nothing)
  window.on('hide', nothing)
  window.on('leave-full-screen', nothing)
  window.on('minimize', nothing)
  window.on('session-end', nothing)
  window.on('ready-to-show', nothing)
  window.on('restore', nothing)
  window.on('show', nothing)
  // Page events are taken from the window that was passed in, so Parts needs no entry of its own
  // for webContents.
  window.webContents.on('before-input-event', nothing)
  window.webContents.on('console-message', nothing)
  window.webContents.on('context-menu', nothing)
  window.webContents.on('did-fail-load', nothing)
  window.webContents.on('did-finish-load', nothing)
  window.webContents.on('did-start-navigation', nothing)
  window.webContents.on('dom-ready', nothing)
  window.webContents.on('render-process-gone', nothing)
  window.webContents.on('responsive', nothing)
  window.webContents.on('unresponsive', nothing)
  window.webContents.on('will-navigate', nothing)
  window.webContents.on('will-prevent-unload', nothing)
  // These two names have to be among those that Tray hands to its Emitter.
  tray.on('click', nothing)
  tray.on('right-click', nothing)
  download.on('done', nothing)
  download.on('updated', nothing)
}
