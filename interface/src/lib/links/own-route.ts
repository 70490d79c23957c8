import { config } from '@/lib/config'
import { bareLink, hostOf, isSecure, isSystemHost } from './links'

/** One of the routes that public links lead to, as the router takes it: its pattern and what fills it. */
export type RouteHref = {
  pathname: '/j/[token]' | '/g/[game]' | '/c/[handle]' | '/c/[handle]/[post]' | '/u/[id]'
  params: Record<string, string>
}

export type GameLinkRef = { game: string; score?: number; id?: string }

export type LinkTarget = { kind: 'own'; route: RouteHref } | { kind: 'browser' | 'system'; url: string }

const GAME = /^\/g\/(pong|ttt|four|checkers|chess|durak)(?:\?(s|id)=([a-z\d-]{1,64}))?/i
const INVITE = /^\/j\/([\w-]{20,40})(?![\w-])/i
const POST = /^\/c\/(\w{1,32})\/([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})(?![a-z\d-])/i
const CHANNEL = /^\/c\/(\w{1,32})/i
const PERSON = /^\/u\/(\w{1,32})/i

/** What follows the host, which must stand whole and bare: no port, no user name. */
function pathOn(host: string, text: string): string {
  const link = bareLink(text)
  const path = link.slice(host.length)
  return path.startsWith('/') && link.slice(0, host.length).toLowerCase() === host.toLowerCase() ? path : ''
}

export function ownGameLink(text: string): GameLinkRef | null {
  const found = GAME.exec(pathOn(config.webHost, text) || pathOn(config.appHost, text))
  if (!found) return null
  const game = found[1]!.toLowerCase()
  const [key, value = ''] = [found[2]?.toLowerCase(), found[3]]
  if (key === 'id') return { game, id: value }
  return key === 's' && /^\d{1,5}$/.test(value) ? { game, score: Number(value) } : { game }
}

function gameRoute({ game, id, score }: GameLinkRef): RouteHref {
  const params: Record<string, string> = { game }
  if (id !== undefined) params.id = id
  else if (score !== undefined) params.s = String(score)
  return { pathname: '/g/[game]', params }
}

/** The screen that one of the app's own public links names. */
export function ownRoute(text: string): RouteHref | null {
  const game = ownGameLink(text)
  if (game) return gameRoute(game)
  const path = pathOn(config.webHost, text)
  const [, token] = INVITE.exec(path) ?? []
  if (token) return { pathname: '/j/[token]', params: { token } }
  const [, owner, post] = POST.exec(path) ?? []
  if (owner && post)
    return { pathname: '/c/[handle]/[post]', params: { handle: owner, post: post.toLowerCase() } }
  const [, handle] = CHANNEL.exec(path) ?? []
  if (handle) return { pathname: '/c/[handle]', params: { handle } }
  const [, id] = PERSON.exec(path) ?? []
  return id ? { pathname: '/u/[id]', params: { id } } : null
}

/** Where a link opens; `inApp`: the in-app browser may be used. */
export function linkTarget(text: string, inApp: boolean): LinkTarget {
  const route = ownRoute(text)
  if (route) return { kind: 'own', route }
  const url = text.trim()
  const browses = inApp && isSecure(url) && hostOf(url) !== '' && !isSystemHost(url)
  return { kind: browses ? 'browser' : 'system', url }
}
