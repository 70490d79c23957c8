import { app } from './app'
import { BrowserWindow } from './browser-window'
import { ipcMain } from './messages'
import { net, protocol, session } from './network'
import {
  autoUpdater,
  desktopCapturer,
  dialog,
  Menu,
  nativeImage,
  nativeTheme,
  powerMonitor,
  safeStorage,
  screen,
  shell,
  systemPreferences,
  Tray,
} from './system'

/** Stands in for the desktop host's module where its program can't be had. */
export const standIn = {
  app,
  autoUpdater,
  BrowserWindow,
  desktopCapturer,
  dialog,
  ipcMain,
  Menu,
  nativeImage,
  nativeTheme,
  net,
  powerMonitor,
  protocol,
  safeStorage,
  screen,
  session,
  shell,
  systemPreferences,
  Tray,
}
