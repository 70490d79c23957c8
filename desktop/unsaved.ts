import { boundedWait } from '@/lib/timers'
import { confirms, confirmsAtOnce, liveWindow, type Shell } from './shell'
import { systemLanguage } from './texts'

const UNSAVED_TEXT = {
  en: {
    leave: 'Leave without saving?',
    detail: 'What hasn’t been sent or saved yet would be lost.',
    yes: 'Leave',
    no: 'Cancel',
  },
  ru: {
    leave: 'Уйти без сохранения?',
    detail: 'То, что ещё не отправлено или не сохранено, пропадёт.',
    yes: 'Уйти',
    no: 'Отмена',
  },
  kk: {
    leave: 'Сақтамай шығасыз ба?',
    detail: 'Әлі жіберілмеген немесе сақталмаған нәрсе жоғалады.',
    yes: 'Шығу',
    no: 'Бас тарту',
  },
}

function question({ host }: Shell) {
  const text = UNSAVED_TEXT[systemLanguage(host.app)]
  return { type: 'warning' as const, message: text.leave, detail: text.detail, buttons: [text.yes, text.no] }
}

/**
 * Asked when the page objects to its end. The host itself would neither close nor reload it, without a word, and a
 * bot's page inside it may object too: so the person decides.
 */
export function mayLeavePage(shell: Shell): boolean {
  const agreed = shell.lettingGo || confirmsAtOnce(shell, question(shell))
  shell.lettingGo = false
  return agreed
}

/** For what can't be called off once the window closes, as an installer that has started. */
export async function mayEndPage(shell: Shell): Promise<boolean> {
  const ask = `dispatchEvent(new Event('beforeunload', { cancelable: true }))`
  const page = liveWindow(shell)?.webContents
  const objects = page && (await boundedWait(page.executeJavaScript(ask))) === false
  if (!objects) return true
  shell.lettingGo = await confirms(shell, question(shell))
  return shell.lettingGo
}
