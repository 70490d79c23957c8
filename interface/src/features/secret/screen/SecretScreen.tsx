/*
 * Shows one secret chat by the ID in the route. The entry is looked up in the shared secret state,
 * and its kind and state decide what `Body` draws: an invitation, a notice or the conversation.
 * Around that the screen keeps the menu, the key comparison and the veil, and it tells the engine
 * which chat is in front. Changes go out through `secret` and come back as new entries.
 */
import { useEffect, useState } from 'react'
import { fill } from '@/i18n/fill'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { useScreenGuard, useScreenshots } from '@/lib/screen-guard/screen-guard'
import { useAuth } from '@/providers/auth/auth'
import { goBack } from '@/router/back'
import { textOf } from '@/router/params'
import { router, useFocused, useParams } from '@/router/router'
import { Veil } from '@/ui/chat/Veil'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'
import { Icon } from '@/ui/kit/Icon'
import { Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import { SecretConversation } from '../conversation/SecretConversation'
import type { SecretEntry } from '../engine/records'
import { secretLanguage } from '../menu-text'
import { usePeer } from '../peer'
import { peerOf, secretUserId } from '../peer-of'
import {
  closeSecretChat,
  dropViews,
  removeSecretChat,
  secretReplacement,
  sendScreenshotNotice,
  setFocusedSecret,
} from '../secret'
import { useSecret } from '../state'
import { useSecretTexts } from '../texts'
import { SecretHeader } from './SecretHeader'
import { SecretNotice } from './SecretNotice'
import { SecretRequest } from './SecretRequest'
import css from './SecretScreen.module.css'
import { SecretVerify } from './SecretVerify'

/** The chat with that id, or the one that took its place when both people had asked. */
function useEntry(id: string): SecretEntry | undefined {
  const { entries } = useSecret()
  const entry = entries.find(each => each.id === id)
  // Asked only when the entry is missing. It is null as well while no engine runs, and then
  // nothing is replaced.
  const instead = entry ? null : secretReplacement(id)
  useEffect(() => {
    // Replaces instead of pushing, or going back would lead to the ID that has no entry and from
    // there forward again.
    if (instead) router.replace({ pathname: '/secret/[id]', params: { id: instead } })
  }, [instead])
  return entry
}

/** The chat is read while it is in front, and its files are open no longer than it. */
function useInFront(id: string) {
  const inFront = useFocused()
  useEffect(() => {
    if (!inFront) return
    // The ID is remembered even before there is an engine, which gets it as soon as it is made.
    setFocusedSecret(id)
    // Runs also when another chat or screen comes to the front, so that this one no longer counts
    // as being read.
    return () => setFocusedSecret(null)
  }, [id, inFront])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat has other files
  useEffect(() => dropViews, [id])
}

export function SecretScreen() {
  const id = textOf(useParams().id) ?? ''
  const texts = useSecretTexts()
  // The language the texts are really in, for the `lang` attribute: with an interface in `uz` they
  // are Russian, so it is `ru`.
  const language = secretLanguage(useI18n().uiLanguage)
  const { attempt } = useAttempt()
  const me = secretUserId(useAuth().profile)
  const entry = useEntry(id)
  const peer = usePeer(entry ? peerOf(entry, me) : null)
  const [menu, openMenu] = useState(false)
  const [verifies, verify] = useState(false)
  useInFront(id)

  // Null for invitations and for chats on another device, of which there is nothing here to guard,
  // verify or close.
  const chat = entry?.kind === 'here' ? entry.chat : null
  const isActive = chat?.state === 'active'
  const { veiled } = useScreenGuard(chat !== null)
  // Only an active chat has somebody to tell. A notice that can't be sent is dropped without a
  // word.
  useScreenshots(isActive, () => void sendScreenshotNotice(id).catch(() => {}))

  const actions: SheetAction[] = []
  if (isActive && chat.peerPub)
    actions.push({ key: 'verify', icon: 'key', label: texts.verify, onPress: () => verify(true) })
  // A requested chat can be closed too. A closed one gets neither action, so the list stays empty
  // and the header shows no menu button.
  if (chat && chat.state !== 'closed') {
    const close = { label: texts.close, danger: true, onPress: () => void attempt(() => closeSecretChat(id)) }
    const ask = () => askConfirm(texts.closeAsk, texts.closeCopy, close, texts.cancel)
    actions.push({ key: 'close', icon: 'trash', label: texts.close, danger: true, onPress: ask })
  }

  return (
    <main lang={language} className={css.screen} aria-label={texts.title}>
      <SecretHeader {...peer} onMenu={actions.length ? () => openMenu(true) : undefined} />
      <Body id={id} entry={entry} name={peer.name} />
      <ActionSheet visible={menu} actions={actions} onClose={() => openMenu(false)} />
      <SecretVerify chat={verifies ? chat : null} onClose={() => verify(false)} />
      {veiled && (
        <Veil>
          <Icon name="lock-closed" size={44} className={css.lock} />
          <Txt variant="headline" data-testid="secret-veil">
            {texts.title}
          </Txt>
        </Veil>
      )}
    </main>
  )
}

type BodyProps = {
  id: string
  entry: SecretEntry | undefined
  name: string
}

function Body({ id, entry, name }: BodyProps) {
  const { ready, failed, supported } = useSecret()
  const texts = useSecretTexts()
  if (!entry) {
    // Comes before the other answers: when the vault can't be opened the entries are emptied, and
    // a chat that still exists would be called closed.
    if (failed) return <SecretNotice icon="lock-closed" title={texts.title} copy={texts.notOpened} />
    // `supported` has to be asked as well: without support `ready` stays false, and the page would
    // load forever.
    if (!ready && supported) return <Loading />
    // Taken back while it was looked at, or removed here before.
    return <SecretNotice icon="lock-closed" title={texts.closed} copy={supported ? '' : texts.unavailable} />
  }
  if (entry.kind === 'request') return <SecretRequest row={entry.row} name={name} onLeave={goBack} />
  if (entry.kind === 'elsewhere')
    return <SecretNotice icon="phone-portrait" title={texts.elsewhere} copy={texts.elsewhereCopy} />
  const { state, closedByPeer } = entry.chat
  if (state === 'requested') {
    const copy = `${fill(texts.waiting, { name })}\n\n${texts.waitingOld}`
    return <SecretNotice intro icon="hourglass" title={texts.title} copy={copy} />
  }
  // The key makes a new conversation for another ID, so that no state of one chat is carried into
  // the next.
  if (state === 'active') return <SecretConversation key={id} chat={id} />
  const remove = () => {
    // The screen is left without waiting for the removal.
    void removeSecretChat(id).catch(() => {})
    goBack()
  }
  return (
    <SecretNotice
      icon="lock-closed"
      title={texts.closed}
      copy={closedByPeer ? texts.closedByPeer : texts.closedByMe}
      action={{ label: texts.remove, onPress: remove }}
    />
  )
}
