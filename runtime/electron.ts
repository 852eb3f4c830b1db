import type * as platform from 'electron'
import { app } from './app.ts'
import { ipcMain, MessageChannelMain } from './bridge/ipc-main.ts'
import { serve } from './serve.ts'
import { dialog } from './system/dialogs.ts'
import { desktopCapturer, nativeTheme, screen } from './system/displays.ts'
import { nativeImage } from './system/images.ts'
import { net } from './system/net.ts'
import { Notification } from './system/notifications.ts'
import { powerMonitor, powerSaveBlocker } from './system/power.ts'
import { protocol } from './system/protocol.ts'
import { safeStorage } from './system/secret-store.ts'
import { clipboard, globalShortcut, shell } from './system/shell.ts'
import { Menu, Tray } from './system/tray.ts'
import { utilityProcess } from './utility/process.ts'
import { BrowserWindow } from './windows/browser-window.ts'
import { session } from './windows/session.ts'

/** What the main process gets for `electron`. */
export const electron = serve<typeof platform>('electron', {
  app,
  BrowserWindow,
  clipboard,
  desktopCapturer,
  dialog,
  globalShortcut,
  ipcMain,
  Menu,
  MessageChannelMain,
  nativeImage,
  nativeTheme,
  net,
  Notification,
  powerMonitor,
  powerSaveBlocker,
  protocol,
  safeStorage,
  screen,
  session,
  shell,
  Tray,
  utilityProcess,
})
