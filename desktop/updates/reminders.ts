/*
 * Tells the person about updates that this copy can't install by itself. One path looks at the
 * feed every day and, when a newer version is out, offers to move the app or open the site. The
 * other is called on each failed signature check and speaks up once the failures have gone on for
 * a week; `signatureOk` wipes that record, so the week starts over. Both keep their times in small
 * JSON files in the profile, so the weekly limits outlast a restart, and both save before they
 * ask.
 */
import { readFileSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { release } from 'node:os'
import { join } from 'node:path'
import { config } from '@/lib/config'
import { passedSince } from '@/lib/timers'
import { confirms, logFailure, type Shell } from '../shell'
import { systemLanguage } from '../texts'
import { openInBrowser } from '../window'
import { SITE, UPDATE_FEED, yamlLine } from './feed'

const DAY_MS = 24 * 3_600_000
/**
 * Looked at only once a day, so a reminder may come up to a day later than this.
 */
const REMIND_EVERY_MS = 7 * DAY_MS
/**
 * Serves twice: for how long the failures must have gone on, and for the pause between two
 * warnings.
 */
const SIGNATURE_STUCK_MS = 7 * DAY_MS
const FIRST_RUN_MS = 60_000
const FETCH_LIMIT_MS = 60_000
const REASON_LENGTH = 500

const REMIND_TEXT = {
  en: {
    ready: 'A new version of Velmo is available',
    macDetail:
      'This copy is not running from the Applications folder, so it cannot update itself. Move Velmo to Applications? New versions will then be installed automatically.',
    move: 'Move to Applications',
    winDetail:
      'This copy was unpacked from an archive and cannot update itself. Download the new version from {site} — the installed Velmo will then keep itself up to date.',
    open: 'Open {site}',
    later: 'Later',
    stuck: 'Velmo cannot update itself',
    stuckDetail:
      'For a week now the new version has failed the signature check and has not been installed. Download Velmo from {site} and install it over this copy.',
  },
  ru: {
    ready: 'Вышла новая версия Velmo',
    macDetail:
      'Эта копия запущена не из папки «Программы» и поэтому сама не обновляется. Перенести Velmo в «Программы»? Дальше новые версии будут ставиться сами.',
    move: 'Перенести в «Программы»',
    winDetail:
      'Эта копия распакована из архива и сама не обновляется. Скачайте новую версию на {site} — установленный Velmo дальше будет обновляться сам.',
    open: 'Открыть {site}',
    later: 'Позже',
    stuck: 'Velmo не может обновиться',
    stuckDetail:
      'Уже неделю новая версия не проходит проверку подписи и не устанавливается. Скачайте Velmo на {site} и установите поверх этой копии.',
  },
  kk: {
    ready: 'Velmo-ның жаңа нұсқасы шықты',
    macDetail:
      'Бұл көшірме «Бағдарламалар» қалтасынан іске қосылмаған, сондықтан өзі жаңармайды. Velmo-ны «Бағдарламаларға» көшіру керек пе? Содан кейін жаңа нұсқалар өздігінен орнатылады.',
    move: '«Бағдарламаларға» көшіру',
    winDetail:
      'Бұл көшірме мұрағаттан шығарылған және өзі жаңармайды. Жаңа нұсқаны {site} сайтынан жүктеп алыңыз — орнатылған Velmo әрі қарай өзі жаңарып отырады.',
    open: '{site} ашу',
    later: 'Кейінірек',
    stuck: 'Velmo жаңара алмай тұр',
    stuckDetail:
      'Бір аптадан бері жаңа нұсқа қолтаңба тексеруінен өтпей, орнатылмай тұр. Velmo-ны {site} сайтынан жүктеп алып, осы көшірменің үстіне орнатыңыз.',
  },
}

const remindText = ({ host }: Shell) => REMIND_TEXT[systemLanguage(host.app)]
/**
 * A function as the replacement puts the host in as it is; in a plain string `$` could have a
 * special meaning. Only the first `{site}` is replaced, so a text may hold one.
 */
const withSite = (text: string) => text.replace('{site}', () => config.webHost)

/**
 * Whether `a` is newer than `b`, part by part as numbers: for 1.10.0 and 1.9.3 the first parts are
 * equal, then 10 - 9 = 1 gives true, where comparing text would put 1.9.3 ahead.
 */
export function newerVersion(a: string, b: string): boolean {
  const [left, right] = [a, b].map(version => version.split('.').map(Number)) as [number[], number[]]
  // A part that is no number, as "0-beta" in 2.0.0-beta, makes the answer false whichever side it
  // is on.
  if ([...left, ...right].some(Number.isNaN)) return false
  for (let i = 0; i < Math.max(left.length, right.length); i += 1) {
    // Missing parts count as 0, so 1.2 and 1.2.0 are equal and neither is newer.
    const difference = (left[i] ?? 0) - (right[i] ?? 0)
    if (difference !== 0) return difference > 0
  }
  return false
}

/** What is kept between runs; a file that can't be read counts as empty. */
function stateFile({ host }: Shell, name: string) {
  const path = join(host.app.getPath('userData'), name)
  return {
    read(): Record<string, unknown> {
      try {
        // `Object` turns a parsed `null` or number into an object, so callers can ask for a field
        // without a check. The fields themselves may hold anything and are converted where they
        // are used.
        return Object(JSON.parse(readFileSync(path, 'utf8')))
      } catch {
        return {}
      }
    },
    // Replaces the whole file: a field left out of `state` is gone. A failed write rejects, and
    // the caller decides what that means.
    write: (state: object) => writeFile(path, JSON.stringify(state)),
    remove: () => rm(path, { force: true }),
  }
}

/** For copies that can't replace themselves: tells of a new version once a week. */
export function remindManualUpdate(shell: Shell) {
  if (shell.platform !== 'darwin' && shell.platform !== 'win32') return
  // The catch sits inside `run`, so a failed look, as when offline, is logged and the next day's
  // run still comes.
  const run = () => remindIfNewer(shell).catch(error => logFailure('напоминание об обновлении', error))
  setTimeout(run, FIRST_RUN_MS)
  setInterval(run, DAY_MS)
}

async function remindIfNewer(shell: Shell) {
  const { app, net } = shell.host
  const mac = shell.platform === 'darwin'
  const address = UPDATE_FEED + (mac ? 'latest-mac.yml' : 'latest.yml')
  const answer = await net.fetch(address, { signal: AbortSignal.timeout(FETCH_LIMIT_MS) })
  if (!answer.ok) return
  const feed = await answer.text()
  const version = yamlLine(feed, 'version')
  const least = yamlLine(feed, 'minimumSystemVersion')
  if (!version || !newerVersion(version, app.getVersion())) return
  // `release()` is the kernel's version, on macOS Darwin's number and not that of macOS, so the
  // feed's minimum has to be on the same scale. A minimum that can't be compared holds nothing
  // back.
  if (least && newerVersion(least, release())) return

  const memory = stateFile(shell, 'update-reminder.json')
  // A missing or odd time becomes 0, the start of 1970, so a first reminder isn't held back.
  if (passedSince(Number(memory.read().at) || 0) < REMIND_EVERY_MS) return
  // Saved before the question, because the dialog may stay open for days and the daily run would
  // ask again. If saving fails, the person is asked all the same.
  await memory.write({ version, at: Date.now() }).catch(() => {})

  const text = remindText(shell)
  const yes = await confirms(shell, {
    type: 'info',
    message: text.ready,
    detail: mac ? text.macDetail : withSite(text.winDetail),
    buttons: [mac ? text.move : withSite(text.open), text.later],
  })
  // On macOS the site opens only if the move didn't succeed; on Windows a yes leads straight to
  // it.
  if (yes && !(mac && moveToApplications(shell))) openInBrowser(shell, SITE)
}

/** Restarts from there when it succeeds. */
function moveToApplications(shell: Shell): boolean {
  // Set before the move, since the restart has to close the window and not hide it. If the move is
  // declined or throws, it is taken back below, and closing hides the window again.
  shell.quitting = true
  try {
    if (shell.host.app.moveToApplicationsFolder()) return true
  } catch (error) {
    logFailure('перенос в «Программы»', error)
  }
  shell.quitting = false
  return false
}

const failureFile = (shell: Shell) => stateFile(shell, 'update-signature-failure.json')

/** One refused installer may be a network's fault; a week of nothing else is told, once a week. */
export async function signatureFailed(shell: Shell, error: Error) {
  try {
    const file = failureFile(shell)
    const state = file.read()
    const now = Date.now()
    // Noted by a clock that was ahead, it would hold the week back for years.
    const since = Math.min(Number(state.since) || now, now)
    const remindedAt = Number(state.remindedAt) || 0
    // With failures on days 0, 8 and 10, day 8 warns (8 ≥ 7, never reminded) and day 10 is silent,
    // being 2 days after the warning. During a call `remindedAt` stays as it was, so the next
    // failure after it can warn.
    const tell =
      now - since >= SIGNATURE_STUCK_MS && passedSince(remindedAt) >= SIGNATURE_STUCK_MS && !shell.inCall
    const reason = error.message.slice(0, REASON_LENGTH)
    // Comes before the dialog, so a failure that arrives while it is open finds the new
    // `remindedAt` and stays silent. Unlike in `remindIfNewer`, a failed write ends here with a
    // log line and no question.
    await file.write({ since, at: now, reason, remindedAt: tell ? now : remindedAt })
    if (!tell) return
    const text = remindText(shell)
    const yes = await confirms(shell, {
      type: 'warning',
      message: text.stuck,
      detail: withSite(text.stuckDetail),
      buttons: [withSite(text.open), text.later],
    })
    if (yes) openInBrowser(shell, SITE)
  } catch (failure) {
    logFailure('отказ подписи обновления', failure)
  }
}

/**
 * Removes `remindedAt` along with `since`, so a later run of failures must again last a full week
 * before the person hears of it.
 */
export const signatureOk = (shell: Shell) =>
  failureFile(shell)
    .remove()
    .catch(() => {})
