import { contextBridge, ipcRenderer } from 'electron'
import { createBridge } from './bridge'

contextBridge.exposeInMainWorld(
  'velmoDesktop',
  createBridge(ipcRenderer, path => location.assign(path)),
)
