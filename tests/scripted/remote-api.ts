import { createScriptedServer, type ScriptedServer } from '@/lib/messenger/scripted/server'
import type { createRemoteApi as Create } from '@/providers/messenger/remote/api'

declare global {
  interface Window {
    /** The page's backend, for a test to script. */
    scripted: ScriptedServer
    /** Fills it before anybody asks. */
    prepareScripted?: (server: ScriptedServer) => void
  }
}

window.scripted = createScriptedServer()
window.prepareScripted?.(window.scripted)

export const createRemoteApi = ((_, { id }) => window.scripted.connect(id)) as typeof Create
