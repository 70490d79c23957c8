import type { DisplayMediaRequestHandlerHandlerRequest } from 'electron'
import { isOurs } from './addresses'
import { chooseDisplaySource } from './picker/picker'
import { liveWindow, logFailure, type Shell } from './shell'
import { systemLanguage } from './texts'

/** The host asks for microphone and camera as `media`. */
const GRANTED = new Set([
  'media',
  'display-capture',
  'notifications',
  'clipboard-sanitized-write',
  'fullscreen',
  // For calls and round videos.
  'screen-wake-lock',
  // Secret chats and notes have their only copy there.
  'persistent-storage',
])

type Asker = { permission: string; page: string | undefined; frame: string | undefined; mainFrame: boolean }

/** Frames inside the page (players, mini-apps) get nothing but full screen for their own button. */
export const grants = ({ permission, page, frame, mainFrame }: Asker) =>
  GRANTED.has(permission) && isOurs(page) && (permission === 'fullscreen' || (mainFrame && isOurs(frame)))

const DEVICES = { audio: 'microphone', video: 'camera' } as const
type MediaType = keyof typeof DEVICES

/** macOS gives silence and black pictures to whoever hasn't had it ask the person. */
async function systemAllows({ host, platform }: Shell, types: readonly MediaType[] = []) {
  if (platform !== 'darwin') return true
  for (const type of types) if (!(await host.systemPreferences.askForMediaAccess(DEVICES[type]))) return false
  return true
}

/** Whether the person was asked already, and said yes. */
const systemHasAllowed = ({ host, platform }: Shell, type: MediaType | 'unknown' = 'unknown') =>
  platform !== 'darwin' ||
  type === 'unknown' ||
  host.systemPreferences.getMediaAccessStatus(DEVICES[type]) === 'granted'

export function allowMedia(shell: Shell) {
  const { defaultSession } = shell.host.session
  defaultSession.setPermissionRequestHandler((contents, permission, answer, details) => {
    const granted = grants({
      permission,
      page: contents.getURL(),
      frame: details.requestingUrl,
      mainFrame: details.isMainFrame,
    })
    if (!granted || permission !== 'media' || !('mediaTypes' in details)) return answer(granted)
    systemAllows(shell, details.mediaTypes).then(answer, () => answer(false))
  })
  defaultSession.setPermissionCheckHandler(
    (_, permission, origin, { isMainFrame, mediaType }) =>
      grants({ permission, page: origin, frame: origin, mainFrame: isMainFrame !== false }) &&
      systemHasAllowed(shell, mediaType),
  )
  defaultSession.setDisplayMediaRequestHandler(
    async (request, answer) => {
      const choice = await chooseForPage(shell, request).catch(error => logFailure('показ экрана', error))
      // Null refuses; the host takes an empty answer for an error.
      answer(choice ? { video: choice.source, ...(choice.audio && { audio: 'loopback' }) } : null)
    },
    { useSystemPicker: true },
  )
}

async function chooseForPage(shell: Shell, request: DisplayMediaRequestHandlerHandlerRequest) {
  const { app, desktopCapturer } = shell.host
  const window = liveWindow(shell)
  const { frame } = request
  const page = frame && !frame.parent && isOurs(frame.url) && isOurs(request.securityOrigin)
  if (
    !page ||
    !window ||
    frame.frameTreeNodeId !== window.webContents.mainFrame.frameTreeNodeId ||
    !request.videoRequested
  )
    return null
  const sources = await desktopCapturer.getSources({
    types: ['screen', 'window'],
    thumbnailSize: { width: 320, height: 200 },
    fetchWindowIcons: true,
  })
  return chooseDisplaySource(shell, sources, {
    language: systemLanguage(app),
    allowAudio: shell.platform === 'win32' && request.audioRequested,
  })
}
