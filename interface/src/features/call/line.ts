/*
 * Gathers what a call in one chat asks of the backend: sealing and opening its key, getting the
 * token for its media room, watching its status and keeping its journal. `enter` takes the key
 * that `seal` or `unseal` gave and returns it only if this page and the server both agree to
 * encryption. The journal flag is shared by `beginJournal` and `endJournal`, so nothing is
 * uploaded unless the backend has said yes in between.
 */
import type { BackendClient } from '@/lib/backend/client'
import { callE2EEAllowed, rememberCallE2EEAllowed } from '@/lib/calls/allowed'
import { type CallSecret, openCallKey, sealCallKey } from '@/lib/calls/call-key'
import { ensureDeviceKey } from '@/lib/calls/device-key'
import { openLive } from '@/providers/messenger/remote/core/live'
import { invokeNearDatabase } from '@/providers/messenger/remote/core/near-database'
import { callDiag, enableCallDiagnostics, startCallJournal } from './journal'
import { callJournalWanted, sendCallJournal } from './journal-upload'
import type { Credentials } from './room/open-room'
import { canEncryptCalls } from './room/worker'

type Entry = { credentials: Credentials; secret: CallSecret | null }

/**
 * The caller has already started the work when it passes the promise, so this measures the wait
 * for it, rounded to whole milliseconds. A rejection passes through, without a time.
 */
async function timed<T>(work: Promise<T>): Promise<[T, ms: number]> {
  const began = performance.now()
  return [await work, Math.round(performance.now() - began)]
}

/** What the calls of one chat ask of the backend. Where encryption isn't allowed there is no key. */
export function createLine(db: BackendClient, userId: string, conversationId: string) {
  let keepsJournal = false
  return {
    async seal() {
      if (!callE2EEAllowed()) return null
      const [sealed, ms] = await timed(sealCallKey(db, conversationId, userId))
      // Stays null when nothing was sealed. The journal line then reads the same as for zero
      // envelopes.
      const count = sealed && Object.keys(sealed.envelopes.to).length
      callDiag(`ключ звонка запечатан за ${ms} мс: ${count ? `${count} конвертов` : 'нет (без шифрования)'}`)
      return sealed
    },

    async unseal(callId: string | null) {
      if (!callE2EEAllowed()) return null
      const [secret, ms] = await timed(openCallKey(db, conversationId, userId, callId))
      callDiag(`конверт открыт за ${ms} мс: ${secret ? 'ключ есть' : 'ключа нет'}`)
      return secret
    },

    /** What lets this device into the call's room, or why it isn't let in. */
    async enter(
      callId: string | null,
      video: boolean,
      key: CallSecret | null,
    ): Promise<Entry | 'ended' | 'network'> {
      // Without a key the page isn't even asked whether it can encrypt. If it can't, the key is
      // dropped here, and the request below carries neither fingerprint nor device key, since
      // spreading null adds nothing.
      const secret = key && (await canEncryptCalls()) ? key : null
      const seal = secret && { e2ee: secret.fingerprint, deviceKey: secret.deviceKeyId }
      const body = { conversationId, callId, video, ...seal }
      const { data, error } = await invokeNearDatabase(db, 'call-token', { body })
      // Only status 409 means that the call is over. Every other error, and an answer without a
      // token, counts as a network failure.
      if (error || !data?.token) return error?.context?.status === 409 ? 'ended' : 'network'
      const allowed = data.e2ee === true
      const [may, has] = [allowed ? 'разрешено' : 'нет', secret ? 'есть' : 'нет']
      callDiag(`жетон получен, сервер: шифрование ${may}, ключ ${has}`)
      rememberCallE2EEAllowed(allowed)
      if (allowed) {
        enableCallDiagnostics()
        void ensureDeviceKey(db, userId)
      }
      // Only 'hq' gives the better quality, while simulcast stays on unless the server says false:
      // an answer with neither field gives hq false and simulcast true.
      const { token, serverUrl, quality, simulcast } = data
      const credentials = { token, serverUrl, hq: quality === 'hq', simulcast: simulcast !== false }
      // A key the server doesn't allow is withheld, so `CallRoom` gets null and opens the room
      // unencrypted.
      return { credentials, secret: allowed ? secret : null }
    },

    /** Tells the call's status now and whenever it changes, until the answer is called. */
    watch(callId: string, hear: (status: string) => void): () => void {
      // A missing row or a failed query leaves `data` null, and then nothing is told.
      const read = async () => {
        const { data } = await db.from('call_sessions').select('status').eq('id', callId).maybeSingle()
        if (data) hear(data.status)
      }
      const changes = {
        event: 'UPDATE' as const,
        table: 'call_sessions',
        filter: `id=eq.${callId}`,
        hear: ({ status }: { status?: string }) => hear(status ?? ''),
      }
      // It may have changed while nobody listened.
      const reports = { joined: () => void read(), missed: () => void read() }
      // The status is read once the channel is joined and again when changes were missed. The same
      // status can therefore be heard twice, and `hear` must bear that.
      return openLive(db, `call:${callId}`, [changes], reports)
    },

    beginJournal(joining: boolean, video: boolean) {
      // Must come before the first note, because it throws away the lines collected so far.
      startCallJournal()
      const [way, kind] = [joining ? 'входящий' : 'исходящий', video ? 'видео' : 'голос']
      const note = () => callDiag(`журнал: звонок ${way}, ${kind}, беседа ${conversationId}`)
      if (callE2EEAllowed()) enableCallDiagnostics()
      note()
      // The first note is dropped if diagnostics are still off, so it is repeated once the backend
      // wants the journal. The call doesn't wait for this answer.
      void callJournalWanted(db, userId).then(wanted => {
        if (!wanted) return
        keepsJournal = true
        enableCallDiagnostics()
        note()
      })
    },
    endJournal(callId: string | null) {
      if (keepsJournal) void sendCallJournal(db, conversationId, callId).catch(() => {})
    },
  }
}

export type Line = ReturnType<typeof createLine>
