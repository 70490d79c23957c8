import { secretChatsHere } from '@/features/secret/entry'
import { useI18n } from '@/i18n/i18n'
import { albumDraftKeys } from '@/lib/drafts/albums'
import { begunEverywhere } from '@/lib/drafts/begun'
import { readDraft, textDraftKeys } from '@/lib/drafts/texts'
import { UNSENT } from '@/lib/messenger/send-queue'

/** Names what a sign-out erases and nobody else has, a line each. Notes and sheets stay on the device. */
export function useErasedBySignOut() {
  const { text, fill } = useI18n()
  const { logoutSecret, logoutDrafts, logoutUnsent } = text.settings
  return () => {
    const texts = textDraftKeys().filter(key => readDraft(key).trim())
    const edits = begunEverywhere().flatMap(({ place, begun }) => (begun.editing ? place : []))
    const counts = [
      [logoutSecret, secretChatsHere()],
      [logoutDrafts, new Set([...texts, ...albumDraftKeys(), ...edits]).size],
      [logoutUnsent, UNSENT.size],
    ] as const
    return counts.flatMap(([line, n]) => (n ? fill(line, { n }) : []))
  }
}
