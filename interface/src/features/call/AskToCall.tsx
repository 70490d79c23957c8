/*
 * Asks for a press before a call begins. Question, icon and button text follow the call's store:
 * joining, video or audio, and the conversation's title if there is one. Agreeing checks for a
 * call already running here, then for one in another page, and only then begins.
 */
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { goBack } from '@/router/back'
import { useStillHere } from '@/router/router'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './AskToCall.module.css'
import type { Call } from './call'
import { runningCall } from './running'
import { isInOtherPage } from './starting'

/** A link may open this screen, and nobody's microphone goes on by a link. */
export function AskToCall({ call }: { call: Call }) {
  const { text, fill } = useI18n()
  const { calls, common } = text
  const title = useStore(call.now, now => now.conversation?.title ?? '')
  const question = title ? fill(calls.callTo, { name: title }) : calls.titleFallback
  const joining = useStore(call.now, now => now.joining)
  const video = useStore(call.now, now => now.camera)
  const stillHere = useStillHere()
  async function agree() {
    const other = runningCall()
    if (other) {
      // The one that runs already comes up in its place.
      other.show()
      // The call of this screen was never begun, so it is ended and the running one shown.
      return call.hangUp()
    }
    // The last two checks come after the wait, since meanwhile the screen may be left or the call
    // agreed to.
    if (!(await isInOtherPage()) && stillHere() && !call.now.get().agreed) call.begin()
  }
  return (
    <div className={css.ask}>
      <Icon name={video ? 'videocam' : 'call'} size={44} />
      <h1 className={css.title}>{joining ? calls.askJoin : question}</h1>
      <p className={css.copy}>{calls.askCopy}</p>
      <Pressable className={css.agree} onPress={() => void agree()}>
        {joining ? calls.accept : video ? calls.video : calls.audio}
      </Pressable>
      <Pressable className={css.cancel} onPress={() => goBack()}>
        {common.cancel}
      </Pressable>
    </div>
  )
}
