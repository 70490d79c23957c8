/*
 * Gives the picker's page three calls and no other access to IPC; `load` alone waits for an
 * answer.
 */
import { contextBridge, ipcRenderer } from 'electron'
import type { PickerBridge } from './payload'

const bridge: PickerBridge = {
  load: () => ipcRenderer.invoke('velmo-picker:load'),
  choose: (id, audio) => ipcRenderer.send('velmo-picker:choose', String(id), audio === true),
  cancel: () => ipcRenderer.send('velmo-picker:cancel'),
}

contextBridge.exposeInMainWorld('velmoPicker', bridge)
