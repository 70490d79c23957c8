/*
 * Connects a channel of an outside messenger to this one, or shows how the existing connection is
 * doing. The followed mirror decides between the two: without one there is a field for the name,
 * with one there is its state, a code until it is verified, and a row to remove it. Neither half
 * changes the mirror itself. Both send their request and call reload, and the new value swaps one
 * half for the other.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { copyText } from '@/lib/clipboard'
import { config } from '@/lib/config'
import { askConfirm, notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import type { ChannelMirror } from '@/lib/messenger/areas/channels'
import { showToast } from '@/lib/toast'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD, TILE_COLOR } from '@/ui/kit/list-metrics'
import { useAttempt } from '@/ui/kit/useAttempt'

const mirrors = createFollowed<ChannelMirror>({
  ask: (api, id) => api.tgMirror(id),
})

/** A channel of an outside messenger whose new posts are copied here. */
export function MirrorSection({ conversationId: id }: { conversationId: string }) {
  const { value, loading, reload } = useFollowed(mirrors, id)
  // While it loads neither half is right, and the field for a name must not appear over a mirror
  // that exists.
  if (loading) return null
  return value ? <Connected id={id} mirror={value} reload={reload} /> : <Connect id={id} reload={reload} />
}

type Props = { id: string; reload: () => Promise<unknown> }

function Connect({ id, reload }: Props) {
  const api = useMessenger()
  const { tgMirror } = useI18n().text
  const { attempt, busy } = useAttempt()
  const [name, setName] = useState('')
  async function connect() {
    // The keyboard and the row both end up here, so a blank name is stopped in one place. Nothing
    // is sent and nothing is said.
    if (!name.trim()) return
    // After a failure the typed name stays in the field, to be corrected and sent again.
    if (!(await attempt(() => api.setTgMirror(id, name.trim()), { mark: 'connect' }))) return
    haptics.success()
    setName('')
    void reload()
  }
  return (
    <ListGroup inset={ROW_PAD} header={tgMirror.title} footer={tgMirror.intro}>
      <ListField
        prefix={`${config.telegramHost}/`}
        value={name}
        onChangeText={setName}
        placeholder={tgMirror.placeholder}
        accessibilityLabel={tgMirror.title}
        autoCapitalize="none"
        autoCorrect={false}
        enterKeyHint="done"
        onSubmitEditing={() => void connect()}
      />
      <ListRow
        icon="paper-plane"
        tint={TILE_COLOR.blue}
        title={tgMirror.connect}
        loading={busy !== null}
        chevron={false}
        onPress={() => void connect()}
      />
    </ListGroup>
  )
}

function Connected({ id, mirror, reload }: Props & { mirror: ChannelMirror }) {
  const api = useMessenger()
  const { text, fill } = useI18n()
  const { tgMirror, common } = text
  const { attempt, busy } = useAttempt()
  // Being verified decides which errors matter: before it only 'not_public' changes the footer,
  // after it only 'not_admin'.
  const { channel, code, verified, posted, error } = mirror

  async function copy() {
    haptics.tap()
    if (await copyText(code)) showToast({ text: tgMirror.copied })
    // To be copied by hand.
    else notice(code)
  }
  // Runs only from the button of the confirmation. After a failure the mirror stays on the screen
  // as it was.
  async function remove() {
    if (await attempt(() => api.removeTgMirror(id), { mark: 'remove' })) void reload()
  }

  // Both footers are prepared and one is shown. An unverified mirror with the error 'not_admin'
  // therefore still reads as waiting, with the channel's name filled in.
  const waiting = error === 'not_public' ? tgMirror.notPublic : fill(tgMirror.waiting, { channel })
  const runs = error === 'not_admin' ? tgMirror.notAdmin : tgMirror.connectedFooter
  return (
    <ListGroup header={tgMirror.title} footer={verified ? runs : waiting}>
      <ListRow
        icon="paper-plane"
        tint={verified ? TILE_COLOR.green : TILE_COLOR.orange}
        title={`@${channel}`}
        subtitle={verified ? fill(tgMirror.connected, { count: posted }) : tgMirror.pending}
      />
      {!verified && (
        <ListRow
          icon="copy"
          tint={TILE_COLOR.blue}
          title={code}
          subtitle={tgMirror.codeLabel}
          chevron={false}
          onPress={() => void copy()}
        />
      )}
      <ListRow
        icon="close"
        tint={TILE_COLOR.red}
        title={tgMirror.remove}
        loading={busy !== null}
        chevron={false}
        onPress={() =>
          askConfirm(
            tgMirror.removeTitle,
            tgMirror.removeCopy,
            { label: tgMirror.remove, danger: true, onPress: () => void remove() },
            common.cancel,
          )
        }
      />
    </ListGroup>
  )
}
