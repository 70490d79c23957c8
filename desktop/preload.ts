import { contextBridge, ipcRenderer } from 'electron'
import { isFilesUrl } from './addresses'
import { createBridge } from './bridge'
import { tellLanguages } from './languages'

tellLanguages(process.argv)
contextBridge.exposeInMainWorld(
  'velmoDesktop',
  createBridge(ipcRenderer, path => location.assign(path)),
)

// Only the page itself has this script: what the frames in it open isn't told, and so isn't loaded.
for (const press of ['click', 'auxclick'])
  addEventListener(
    press,
    ({ target }) => {
      const link = target instanceof Element && target.closest<HTMLAnchorElement>('a[href]')
      if (link && isFilesUrl(link.href)) ipcRenderer.send('velmo:file-link', link.href)
    },
    true,
  )
