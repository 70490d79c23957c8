import { contextBridge, ipcRenderer } from 'electron'
import { createBridge } from './bridge'
import { tellLanguages } from './languages'

tellLanguages(process.argv)
contextBridge.exposeInMainWorld(
  'velmoDesktop',
  createBridge(ipcRenderer, path => location.assign(path)),
)
