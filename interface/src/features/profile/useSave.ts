/*
 * Turns the draft into requests and leaves the screen once they succeed. The typed text is checked
 * first, then the ID is changed, then the other fields go out together; the draft itself is left
 * alone, so after a failure everything typed is still there.
 */
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import type { Profile } from '@/lib/messenger/records/person'
import { hasObjectionable } from '@/lib/reactions/objectionable'
import { useMessenger } from '@/providers/messenger/context'
import { goBack } from '@/router/back'
import { useStillHere } from '@/router/router'
import { useAttempt } from '@/ui/kit/useAttempt'
import { canHaveName, changesOf, type DraftStore, hasNewId, isSameText, wantedId, withLink } from './draft'
import { changeId, takeOver, updateProfile } from './take-over'

/** Sends all that was typed, then closes the screen. */
export function useSave(draft: DraftStore, profile: Profile) {
  const api = useMessenger()
  const { text, fill } = useI18n()
  const { attempt, busy } = useAttempt()
  const stillHere = useStillHere()
  const texts = text.profile

  async function save() {
    // Kept as it was for the comparison after sending. The typed version already includes a link
    // left in the field, and comparing with that would look like further typing.
    const before = draft.get()
    const typed = withLink(before)
    const { name, bio, badLink } = typed
    if (!canHaveName(typed)) return
    if (hasObjectionable(name) || hasObjectionable(bio))
      return notice(text.privacy.rudeName, text.privacy.rudeNameCopy)
    if (badLink) return draft.edit({ badLink })

    const changes = changesOf(typed, profile)
    // Set within send but read outside it, so the new ID can be told even when the request after
    // it fails.
    let newId = ''
    // One signs in by it from now on, whatever becomes of the rest.
    const tellId = () => {
      if (newId) notice(texts.idChanged, fill(texts.idChangedCopy, { id: newId }))
    }
    async function send() {
      // A separate call, made before the other fields. If it throws, they aren't sent.
      if (hasNewId(typed, profile))
        await takeOver(api, async () => {
          newId = await changeId(api, profile, wantedId(typed))
          return { velmoId: newId }
        })
      if (Object.keys(changes).length) await updateProfile(api, changes)
      // While it saves nobody is asked about leaving. Whoever typed on meanwhile isn't done.
      if (stillHere() && isSameText(draft.get(), before)) goBack()
    }
    // On failure tellId is handed over as onRead; on success it is called directly below. With an
    // unchanged ID it says nothing.
    if (!(await attempt(send, { title: texts.saveFailed, onRead: tellId, mark: 'save' }))) return
    haptics.success()
    tellId()
  }
  return { save, saving: busy !== null }
}
