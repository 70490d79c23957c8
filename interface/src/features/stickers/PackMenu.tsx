/*
 * Offers what can be done with one pack, and holds the name form that both renaming and creating
 * use. The menu and the rename sheet share one step, so opening one closes the other. `NameForm`
 * trims the name and words the failures, while its callers decide through `onSave` what a name is
 * saved to.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import type { StickerPack } from '@/lib/messenger/areas/stickers'
import { LONGEST } from '@/lib/messenger/lengths'
import { useMyStickers } from '@/providers/messenger/stickers'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'
import { FormSheet, SheetForm } from '@/ui/kit/FormSheet'
import { Icon } from '@/ui/kit/Icon'
import { ListField } from '@/ui/kit/ListField'
import { Pressable } from '@/ui/kit/Pressable'
import { stickerFailure, useStickerAttempt } from '@/ui/stickers/failure'
import type { ShownSticker } from './sources'
import css from './stickers.module.css'

type Props = {
  pack: StickerPack
  /** Makes stickers for it. */
  onMake: () => void
  /**
   * Gets the first sticker of the pack, which stands for the whole pack when it is shared.
   */
  onShare: (sticker: ShownSticker) => void
  onRemoved: () => void
}

/** What can be done with a pack in the panel. */
export function PackMenu({ pack, onMake, onShare, onRemoved }: Props) {
  const { common, myStickers } = useI18n().text
  const { removePack } = useMyStickers()
  const { attempt } = useStickerAttempt()
  // This step lasts as long as the component does, so a caller that switches packs should give
  // each its own `key`; otherwise an open menu would pass over to the next pack.
  const [step, go] = useState<'closed' | 'menu' | 'name'>('closed')
  const { id, title, mine, stickers } = pack
  // Undefined for an empty pack, which then has no share action.
  const [first] = stickers
  const remove = () => {
    // Told before the request starts and not after it succeeds, so the caller has already moved
    // off the pack while it is being removed, and stays moved if that fails.
    onRemoved()
    void attempt(() => removePack(id))
  }
  // Somebody else's pack with stickers gives share and remove; one's own empty pack gives make,
  // rename and remove.
  const actions: SheetAction[] = [
    ...(mine ? [{ key: 'make', label: myStickers.packAddMany, onPress: onMake }] : []),
    ...(first ? [{ key: 'share', label: myStickers.packShare, onPress: () => onShare(first) }] : []),
    ...(mine ? [{ key: 'name', label: myStickers.packRename, onPress: () => go('name') }] : []),
    {
      key: 'remove',
      label: myStickers.packRemove,
      danger: true,
      onPress: () =>
        askConfirm(
          myStickers.packRemove,
          myStickers.packRemoveCopy,
          { label: myStickers.packRemove, danger: true, onPress: remove },
          common.cancel,
        ),
    },
  ]
  return (
    <>
      <Pressable className={css.more} hitSlop={8} accessibilityLabel={title} onPress={() => go('menu')}>
        <Icon name="ellipsis-horizontal" size={20} />
      </Pressable>
      <ActionSheet
        visible={step === 'menu'}
        title={title}
        copy={mine ? myStickers.packShareHint : undefined}
        actions={actions}
        onClose={() => go('closed')}
      />
      <FormSheet card visible={step === 'name'} onClose={() => go('closed')}>
        <PackName pack={pack} />
      </FormSheet>
    </>
  )
}

function PackName({ pack: { id, title } }: { pack: StickerPack }) {
  const { myStickers } = useI18n().text
  const { renamePack } = useMyStickers()
  return (
    <NameForm
      heading={myStickers.packRename}
      action={myStickers.save}
      initial={title}
      onSave={name => renamePack(id, name)}
    />
  )
}

/**
 * `onCreated` runs once `createPack` has resolved, since the id comes from its result. If creating
 * fails it isn't called, and the form gets the error.
 */
type NewProps = { visible: boolean; onClose: () => void; onCreated: (packId: string) => void }

/** Asks how a new pack is called, and makes it. */
export function NewPackSheet({ visible, onClose, onCreated }: NewProps) {
  const { myStickers } = useI18n().text
  const { createPack } = useMyStickers()
  return (
    <FormSheet card visible={visible} onClose={onClose}>
      <NameForm
        heading={myStickers.packNew}
        action={myStickers.packCreate}
        initial=""
        onSave={async name => onCreated((await createPack(name)).id)}
      />
    </FormSheet>
  )
}

type FormProps = {
  heading: string
  action: string
  initial: string
  onSave: (name: string) => Promise<unknown>
}

function NameForm({ heading, action, initial, onSave }: FormProps) {
  const { text } = useI18n()
  const { myStickers } = text
  // `initial` counts only when the form mounts; a title that changes later doesn't overwrite what
  // is being typed.
  const [typed, setTyped] = useState(initial)
  // "  Cats " is saved as "Cats", and spaces alone can't be saved. `changed` compares the
  // untrimmed text, so an added space already counts as a change.
  const name = typed.trim()
  // The promise still rejects after a failure, but with a message made for the person, so the form
  // can tell a failed save from a finished one.
  const save = () =>
    onSave(name).catch(error => {
      throw new Error(stickerFailure(error, text))
    })
  return (
    <SheetForm
      title={heading}
      saveLabel={action}
      canSave={name !== ''}
      changed={typed !== initial}
      onSave={save}
    >
      <ListField
        value={typed}
        onChangeText={setTyped}
        placeholder={myStickers.packNamePlaceholder}
        accessibilityLabel={myStickers.packName}
        maxLength={LONGEST.stickerPack}
        enterKeyHint="done"
      />
    </SheetForm>
  )
}
