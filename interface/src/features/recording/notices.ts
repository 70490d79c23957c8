/*
 * Puts what went wrong with a recording into words, using the texts of the chat it happened in.
 * Each function picks a title and a copy and shows them as a notice; only `askAgain` can offer a
 * button that records once more.
 */
import { fill } from '@/i18n/fill'
import { callDuration } from '@/i18n/format'
import type { MicProblem } from '@/lib/audio/microphone'
import { config } from '@/lib/config'
import { isDesktopApp } from '@/lib/desktop/desktop'
import { askConfirm, notice } from '@/lib/dialogs'
import type { ChatBody } from '@/ui/chat/chat-body'

const isIos = () => {
  // An iPad may present itself as a Mac; several touch points tell it from a real one.
  const { userAgent, platform, maxTouchPoints } = navigator
  return /iPhone|iPad|iPod/.test(userAgent) || (platform === 'MacIntel' && maxTouchPoints > 1)
}

/** The microphone didn't open. */
export function tellProblem(body: ChatBody, problem: MicProblem) {
  const { chat } = body.text()
  // The desktop app names its configured host, a browser the host of the open page.
  const host = isDesktopApp() ? config.appHost : location.host
  const denied = isDesktopApp() ? chat.micDeniedDesktop : isIos() ? chat.micDeniedSiteIos : chat.micDeniedSite
  const [title, copy] = {
    denied: [chat.micDenied, denied],
    missing: [chat.micMissing, chat.micMissingCopy],
    unsupported: [chat.micUnsupported, chat.micUnsupportedCopy],
    busy: [chat.micBusy, chat.micBusyCopy],
  }[problem] as [string, string]
  notice(title, fill(copy, { host }))
}

/** Nothing was recorded; without `again` there is only that to say. */
export function askAgain(body: ChatBody, why: 'silent' | 'empty', again?: () => void) {
  const { chat } = body.text()
  const [title, copy] = {
    silent: [chat.micSilent, chat.micSilentCopy],
    empty: [chat.voiceEmpty, chat.voiceEmptyCopy],
  }[why] as [string, string]
  // The caller leaves `again` out when the chat is no longer seen, since a retry there would not
  // start.
  if (again) askConfirm(title, copy, { label: chat.voiceRetry, onPress: again })
  else notice(title, copy)
}

export function tellCut(body: ChatBody, durationMs: number) {
  const { chat } = body.text()
  // Rounded to whole seconds: 12,400 ms is told as 12, 12,600 as 13.
  notice(chat.voiceCut, fill(chat.voiceCutCopy, { time: callDuration(Math.round(durationMs / 1000)) }))
}

export function tellUnreadable(body: ChatBody) {
  const { chat } = body.text()
  notice(chat.voiceFailed, chat.voiceUnreadableCopy)
}
