/*
 * Shows a prepared photo behind two sample messages and hands it on as the wallpaper once it is
 * confirmed. The caller owns the photo: a `prepared` that is not null opens the modal, and
 * `onClose` asks the caller to take it away. Whether it is blurred is held inside the modal until
 * then.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import type { Wallpaper } from '@/lib/wallpaper/wallpaper'
import { AppModal } from '@/ui/kit/AppModal'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { SampleBubble } from '../SampleBubble'
import css from './wallpaper.module.css'

/**
 * Both pictures are ready before the preview opens, so the switch only swaps the address of the
 * image.
 */
export type Prepared = { sharp: string; blurred: string }

type Props = {
  /** Null: closed. */
  prepared: Prepared | null
  /**
   * Where the switch starts; a later change of it is not followed while the preview is open.
   */
  blurFirst: boolean
  /** Answers whether the photo found room. */
  onSet: (wallpaper: Wallpaper) => boolean
  onClose: () => void
}

/** A photo behind two messages, before it stands behind all. */
export function WallpaperPreview({ prepared, onClose, ...rest }: Props) {
  const { wallpaper } = useI18n().text
  return (
    <AppModal
      visible={prepared !== null}
      lock="keep"
      animationType="slide"
      accessibilityLabel={wallpaper.preview}
      onRequestClose={onClose}
    >
      {prepared && <Inside {...rest} prepared={prepared} onClose={onClose} />}
    </AppModal>
  )
}

/**
 * Mounted only while there is a photo, so the switch starts from `blurFirst` again at the next
 * opening.
 */
function Inside({ prepared, blurFirst, onSet, onClose }: Props & { prepared: Prepared }) {
  const { wallpaper, common } = useI18n().text
  const [blur, setBlur] = useState(blurFirst)
  const uri = blur ? prepared.blurred : prepared.sharp
  function set() {
    // Without room the preview stays open with its switch as it was, and the person can try the
    // other picture or cancel.
    if (!onSet({ kind: 'photo', uri, blur })) return
    haptics.tap()
    onClose()
  }
  return (
    <div className={css.preview}>
      <img className={css.behind} src={uri} alt="" />
      <Txt variant="headline" className={css.title} role="heading" aria-level={1}>
        {wallpaper.preview}
      </Txt>
      <div className={css.sample} aria-hidden>
        <SampleBubble>{wallpaper.sampleTheirs}</SampleBubble>
        <SampleBubble mine>{wallpaper.sampleMine}</SampleBubble>
      </div>
      <Pressable
        className={css.blur}
        accessibilityRole="switch"
        aria-checked={blur}
        onPress={() => {
          haptics.tap()
          setBlur(!blur)
        }}
      >
        <span className={css.box}>{blur && <Icon name="checkmark" size={14} />}</span>
        {wallpaper.blur}
      </Pressable>
      <div className={css.bar}>
        <Pressable className={css.act} onPress={onClose}>
          {common.cancel}
        </Pressable>
        <Pressable className={css.act} onPress={set}>
          {wallpaper.set}
        </Pressable>
      </div>
    </div>
  )
}
