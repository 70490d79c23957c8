/*
 * Turns a table file from a chat message into a sheet of the current owner and opens it. The id
 * made for a message is kept in storage and, as a promise, in memory. A press waits for the
 * promise of an earlier one, then asks the storage, and downloads and parses only when neither
 * leads to a document that can still be read.
 */
import { currentLocale, currentText } from '@/i18n/i18n'
import { request } from '@/lib/net/request'
import { storage } from '@/lib/storage/storage'
import { noteHere } from '@/router/router'
import { readDoc } from './docs/bodies'
import { createDoc } from './docs/store'
import { openDoc } from './open'
import { spaceOwner } from './owner'
import { readAside } from './sheet/read-aside'

export type ChatFile = { message: string; chat: string; url: string; name: string }

const MOST_KNOWN = 200
const LONGEST_MS = 60 * 60 * 1000

const keyOf = (owner: string) => `velmo.space.${owner}.fromChat`

/** The sheets of this page's life, or those under way: the storage may have no room to remember them. */
const opened = new Map<string, Promise<string>>()

function known(owner: string): Record<string, string> {
  const found = storage.getJson<unknown>(keyOf(owner), null)
  return typeof found === 'object' && found !== null ? (found as Record<string, string>) : {}
}

function remember(owner: string, message: string, id: string) {
  // New messages go to the end, so at 201 entries the slice drops the first; a message already
  // there keeps its place.
  const entries = Object.entries({ ...known(owner), [message]: id })
  storage.setJson(keyOf(owner), Object.fromEntries(entries.slice(-MOST_KNOWN)))
}

const titleOfFile = (name: string) => name.replace(/\.(xlsx|xlsm|csv)$/i, '').trim()

async function bytesOf(url: string): Promise<Uint8Array> {
  const answer = await request(url, { timeout: LONGEST_MS })
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`)
  return new Uint8Array(await answer.arrayBuffer())
}

async function importSheet(owner: string, { message, url, name }: ChatFile): Promise<string> {
  const bytes = await bytesOf(url)
  const pages = await readAside(bytes, name, currentLocale()).catch((error: Error) => {
    const { openTooLarge, openFailedCopy } = currentText().space
    throw new Error(error.message === 'too-large' ? openTooLarge : openFailedCopy)
  })
  const id = createDoc(owner, 'sheet', { title: titleOfFile(name), pages })
  remember(owner, message, id)
  return id
}

/** A second press waits for the first. */
async function findSheet(owner: string, file: ChatFile, before?: Promise<string>): Promise<string> {
  // An earlier press that failed counts as no answer, so the storage is asked next and the file
  // can be tried again.
  const id = (await before?.catch(() => undefined)) ?? known(owner)[file.message]
  return id !== undefined && readDoc(owner, id) ? id : importSheet(owner, file)
}

/** The person's own sheet of that file, made when it is opened for the first time. Whoever has gone on stays there. */
export async function openChatSheet(file: ChatFile) {
  const owner = spaceOwner()
  const key = `${owner} ${file.message}`
  const stillHere = noteHere()
  const found = findSheet(owner, file, opened.get(key))
  // Set before the first await: a press that comes during the download must find this promise, or
  // it would import the file a second time.
  opened.set(key, found)
  const id = await found
  if (stillHere()) openDoc({ id, kind: 'sheet' }, file.chat)
}
