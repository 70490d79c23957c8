import { currentText } from '@/i18n/i18n'
import { backendClient } from '@/lib/backend/client'
import { askConfirm, notice } from '@/lib/dialogs'
import { errorCode, errorText } from '@/lib/errors/errors'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { router } from '@/router/router'
import { SecretUnavailable } from './engine/lead'
import { startSecretChat } from './secret'
import { secretSupported } from './supported'
import { secretTexts } from './texts'

type Wish = {
  api: MessengerApi
  language: string
  /** The person's id. */
  peer: string
  /** There is a direct chat with them, from which a secret one starts. */
  hasDm: boolean
  /** Whether the person is still where they pressed. */
  stillHere: () => boolean
}

/** Asks whether to start a secret chat with somebody, and opens it. */
export function askToStart({ api, language, peer, hasDm, stillHere }: Wish) {
  const texts = secretTexts(language)
  if (!secretSupported()) return notice(texts.title, texts.unavailable)

  async function start() {
    const stillMine = accountScope(api)
    try {
      if (!hasDm && backendClient) await api.openDm(peer)
      // Or the next account would start one.
      if (!stillMine()) return
      const id = await startSecretChat(peer)
      if (stillMine() && stillHere()) router.push({ pathname: '/secret/[id]', params: { id } })
    } catch (error) {
      if (!stillMine()) return
      const { common } = currentText()
      const code = errorCode(error)
      if (error instanceof SecretUnavailable) return notice(texts.title, texts.notOpened)
      if (code === 'VE093' || (error as Error).message === 'no_dm') notice(texts.title, texts.needDm)
      else if (code === 'VE094') notice(texts.title, texts.tooMany)
      else notice(common.error, errorText(error, common.retry))
    }
  }
  askConfirm(
    texts.startAsk,
    texts.startCopy,
    { label: texts.start, onPress: () => void start() },
    texts.cancel,
  )
}
