import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import type { StickerPack } from '@/lib/messenger/areas/stickers'
import { useMyStickers } from '@/providers/messenger/stickers'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'
import { FormSheet, SheetForm } from '@/ui/kit/FormSheet'
import { Icon } from '@/ui/kit/Icon'
import { ListField } from '@/ui/kit/ListField'
import { Pressable } from '@/ui/kit/Pressable'
import { stickerFailure, useStickerAttempt } from './failure'
import type { ShownSticker } from './sources'
import css from './stickers.module.css'

const NAME_LENGTH = 64

type Props = { pack: StickerPack; onShare: (sticker: ShownSticker) => void; onRemoved: () => void }

/** What can be done with a pack in the panel. */
export function PackMenu({ pack, onShare, onRemoved }: Props) {
  const { common, myStickers } = useI18n().text
  const { removePack } = useMyStickers()
  const { attempt } = useStickerAttempt()
  const [step, go] = useState<'closed' | 'menu' | 'name'>('closed')
  const { id, title, mine, stickers } = pack
  const [first] = stickers
  const remove = () => {
    onRemoved()
    void attempt(() => removePack(id))
  }
  const actions: SheetAction[] = [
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
  const { text } = useI18n()
  const { myStickers } = text
  const { renamePack } = useMyStickers()
  const [typed, setTyped] = useState(title)
  const name = typed.trim()
  const rename = () =>
    renamePack(id, name).catch(error => {
      throw new Error(stickerFailure(error, text))
    })
  return (
    <SheetForm
      title={myStickers.packRename}
      saveLabel={myStickers.save}
      canSave={name !== ''}
      changed={typed !== title}
      onSave={rename}
    >
      <ListField
        value={typed}
        onChangeText={setTyped}
        placeholder={myStickers.packNamePlaceholder}
        accessibilityLabel={myStickers.packName}
        maxLength={NAME_LENGTH}
        enterKeyHint="done"
      />
    </SheetForm>
  )
}
