import { existsSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { NsisUpdater, UpdateInfo } from 'electron-updater'
import { passedSince } from '@/lib/timers'
import { logFailure, type Shell } from '../shell'
import { mayEndPage } from '../unsaved'
import { isSameOrigin, namesPublisher, pendingUpdateInfo, UPDATE_FEED, updateFeedBase } from './feed'
import { remindManualUpdate, signatureFailed, signatureOk } from './reminders'
import { createRestartQuestion } from './restart-question'
import { fileSha512, verify } from './signature'

const FIRST_CHECK_MS = 5000
const CHECK_EVERY_MS = 4 * 3_600_000
const RECHECK_ON_FOCUS_MS = 30 * 60_000
const SIGNATURE_LIMIT_MS = 60_000

type Offered = { version?: string; file?: string }

/** An unpacked archive has no uninstaller, and an installer run over it would make a second copy. */
export function updatesItself({ host, platform }: Shell): boolean {
  if (platform === 'darwin') return host.app.isInApplicationsFolder()
  return platform === 'win32' && existsSync(join(dirname(host.app.getPath('exe')), 'Uninstall Velmo.exe'))
}

export function setupUpdates(shell: Shell) {
  if (!shell.host.app.isPackaged || shell.testRun) return
  const checked = shell.platform !== 'win32' || namesPublisher()
  if (!checked)
    console.error('обновление: в app-update.yml нет publisherName, без него подпись не проверяется')
  if (checked && updatesItself(shell)) startClient(shell).catch(error => logFailure('обновление', error))
  else remindManualUpdate(shell)
}

async function startClient(shell: Shell) {
  // Loading it takes a fifth of a second, so nothing else imports it.
  const { autoUpdater: client } = await import('electron-updater')
  const { app, autoUpdater } = shell.host
  // It would write every error a second time.
  client.logger = null
  if (shell.platform === 'win32') checkSignatures(shell, client as NsisUpdater)

  const ask = createRestartQuestion(shell, async () => {
    if (await mayEndPage(shell)) client.quitAndInstall(true, true)
  })
  let downloaded = ''
  client.on('update-downloaded', ({ version }) => {
    downloaded = version
    if (shell.platform !== 'darwin') void ask(version)
  })
  // On macOS the host fetches the update from the client. A restart before it has it does nothing at once,
  // and ends the app whenever it comes.
  autoUpdater.on('update-downloaded', () => void ask(downloaded))
  client.on('error', error => logFailure('обновление', error))
  // The windows close before the ordinary quit notice comes.
  autoUpdater.on('before-quit-for-update', () => {
    shell.quitting = true
  })

  let checkedAt = 0
  const check = () => {
    checkedAt = Date.now()
    client
      .checkForUpdates()
      .then(found => found?.downloadPromise)
      .catch(() => {})
  }
  setTimeout(check, FIRST_CHECK_MS)
  setInterval(check, CHECK_EVERY_MS)
  app.on('browser-window-focus', () => {
    if (passedSince(checkedAt) > RECHECK_ON_FOCUS_MS) check()
  })
}

const offeredRelease = ({ version, files = [], path }: UpdateInfo): Offered => ({
  version,
  file: files.find(({ url }) => /\.exe$/i.test(url))?.url ?? path,
})

function checkSignatures(shell: Shell, client: NsisUpdater) {
  let offered: Offered = {}
  client.disableWebInstaller = true
  client.on('update-available', info => {
    offered = offeredRelease(info)
    // An installer that an earlier run left is taken without a check of its signature.
    rmSync(pendingUpdateInfo(shell.host.app.getName()), { force: true })
  })
  client.verifyUpdateCodeSignature = (_, file) =>
    verifyWindowsUpdate(shell, offered, file).catch(error => `проверка подписи: ${error.message}`)
  client.on('update-not-available', () => signatureOk(shell))
  client.on('update-downloaded', () => signatureOk(shell))
  client.on('error', error => {
    if ('code' in error && error.code === 'ERR_UPDATER_INVALID_SIGNATURE') signatureFailed(shell, error)
  })
}

/** Null when the downloaded installer may run, else why not. */
export async function verifyWindowsUpdate(
  { host }: Pick<Shell, 'host'>,
  { version, file }: Offered,
  downloaded: string,
): Promise<string | null> {
  if (!version || !file) return 'неизвестно, какая версия скачана'
  const address = new URL(`${file}.sig`, updateFeedBase())
  if (!isSameOrigin(address)) return `подпись не с ${UPDATE_FEED}`
  const answer = await host.net.fetch(address.href, { signal: AbortSignal.timeout(SIGNATURE_LIMIT_MS) })
  if (!answer.ok) return `нет подписи (${answer.status})`
  const signature = await answer.text()
  return verify(version, await fileSha512(downloaded), signature) ? null : 'подпись не сходится'
}
