/*
 * Keeps at most one restart question open and holds back a version that arrives during a call. The
 * returned function and the shell's `afterCall` hook share the state in this closure: `ask` parks
 * the version, and the hook hands it back to `ask` once the call is over.
 */
import { passedSince } from '@/lib/timers'
import { confirms, type Shell } from '../shell'
import { menuText, systemLanguage } from '../texts'

const ASK_AGAIN_MS = 24 * 3_600_000
const AFTER_CALL_MS = 5000

const UPDATE_TEXT = {
  en: {
    ready: 'A new version of Velmo is ready',
    detail: 'Restart now? Otherwise it will be installed when you quit Velmo: “%s” in the Velmo icon menu.',
    restart: 'Restart',
    later: 'Later',
  },
  ru: {
    ready: 'Готова новая версия Velmo',
    detail:
      'Перезапустить сейчас? Если нет — она установится, когда вы выйдете из Velmo: «%s» в меню значка.',
    restart: 'Перезапустить',
    later: 'Позже',
  },
  kk: {
    ready: 'Velmo-ның жаңа нұсқасы дайын',
    detail:
      'Қазір қайта іске қосу керек пе? Әйтпесе ол Velmo-дан шыққанда орнатылады: белгіше мәзіріндегі «%s».',
    restart: 'Қайта іске қосу',
    later: 'Кейінірек',
  },
}

/** Asks once a day whether to restart into a downloaded version, and never during a call. */
export function createRestartQuestion(shell: Shell, restart: () => unknown) {
  let asked = { version: '', at: 0 }
  let open = false
  let postponed: string | null = null

  async function ask(version: string) {
    if (open || (version === asked.version && passedSince(asked.at) < ASK_AGAIN_MS)) return
    if (shell.inCall) {
      postponed = version
      return
    }
    open = true
    // Noted before the answer comes, so the day runs from the moment the question opens.
    asked = { version, at: Date.now() }
    const { app } = shell.host
    const text = UPDATE_TEXT[systemLanguage(app)]
    const { quit, quitMac } = menuText(app)
    try {
      const yes = await confirms(shell, {
        type: 'info',
        message: text.ready,
        detail: text.detail.replace('%s', shell.platform === 'darwin' ? quitMac : quit),
        buttons: [text.restart, text.later],
      })
      // A call may have begun behind the open question. Unless `asked` is cleared, the daily limit
      // would swallow the repeat after that call.
      if (yes && shell.inCall) {
        asked = { version: '', at: 0 }
        postponed = version
      } else if (yes) await restart()
    } finally {
      open = false
    }
  }

  shell.afterCall = () => {
    if (postponed === null) return
    const version = postponed
    // Emptied first, so the end of the next call asks nothing unless `ask` parks a version again.
    postponed = null
    setTimeout(ask, AFTER_CALL_MS, version)
  }
  return ask
}
