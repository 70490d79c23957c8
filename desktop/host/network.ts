/*
 * Plays the network side of the host: custom schemes, outgoing requests and a session with its
 * permission handlers. Handlers are only stored here, by scheme or by kind, for other modules to
 * look up and call. Network requests pass through route, so a host name can lead to a server of
 * the test, while resets and flushes are merely counted in control.
 */
import { readFile } from 'node:fs/promises'
import { request as askHttp } from 'node:http'
import { request as askHttps } from 'node:https'
import { extname } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Protocol, Session } from 'electron'
import { app } from './app'
import { control } from './control'
import { Emitter } from './emitter'
import { route } from './options'

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
}

type Handler = Parameters<Protocol['handle']>[1]

export const schemes = new Map<string, Handler>()

export const protocol = {
  registerSchemesAsPrivileged() {
    if (app.isReady()) throw new Error('Schemes get their privileges before the app is ready')
  },
  handle: (scheme: string, handler: Handler) => void schemes.set(scheme, handler),
}

async function loadFile(address: string) {
  const path = fileURLToPath(address)
  // The extension decides, so 'a.css' is 'text/css'; one that the table lacks is served as plain
  // bytes.
  const type = TYPES[extname(path)] ?? 'application/octet-stream'
  return new Response(new Uint8Array(await readFile(path)), { headers: { 'content-type': type } })
}

type RequestOptions = { protocol?: string; hostname?: string; port?: number; path?: string }

export const net = {
  isOnline: () => control.online,
  fetch: (address: string, options?: RequestInit) =>
    address.startsWith('file:') ? loadFile(address) : fetch(route(address), options),
  /** The update client's way to the network. */
  request({ protocol = 'https:', hostname = '', port, path = '/', ...others }: RequestOptions) {
    const url = route(`${protocol}//${hostname}${port ? `:${port}` : ''}${path}`)
    return (url.protocol === 'http:' ? askHttp : askHttps)(url, others)
  },
}

type Request = Parameters<Session['setPermissionRequestHandler']>[0]
type Check = Parameters<Session['setPermissionCheckHandler']>[0]
type Display = Parameters<Session['setDisplayMediaRequestHandler']>[0]

/** One listener a kind, as in the real host. */
class WebRequest {
  readonly filters = new Map<string, { urls: string[]; listener: CallableFunction }>()

  onBeforeSendHeaders = (filter: { urls: string[] }, listener: CallableFunction) =>
    void this.filters.set('headers', { ...filter, listener })
  onErrorOccurred = (filter: { urls: string[] }, listener: CallableFunction) =>
    void this.filters.set('error', { ...filter, listener })

  /** The listener that wants to hear of this address. */
  find(kind: 'headers' | 'error', address: string) {
    const filter = this.filters.get(kind)
    return filter?.urls.some(url => address.startsWith(url.replace(/\*$/, ''))) ? filter.listener : null
  }
}

export class StandInSession extends Emitter {
  readonly webRequest = new WebRequest()
  permissionRequest: Request = null
  permissionCheck: Check = null
  displayRequest: Display = null

  constructor() {
    super(['will-download'])
  }

  setPermissionRequestHandler(handler: Request) {
    this.permissionRequest = handler
  }
  setPermissionCheckHandler(handler: Check) {
    this.permissionCheck = handler
  }
  setDisplayMediaRequestHandler(handler: Display) {
    this.displayRequest = handler
  }
  async closeAllConnections() {
    control.resets += 1
  }
  flushStorageData() {
    control.flushes += 1
  }
  addWordToSpellCheckerDictionary = () => true
}

const defaultSession = new StandInSession()

/**
 * Any partition name gives the same session, so handlers set on one are in force for the other.
 */
export const session = { defaultSession, fromPartition: () => defaultSession }
