/*
 * Shows a photo in a modal over the window for as long as it is given an address. It keeps no
 * state of its own: pressing the photo or dismissing the modal only calls onClose, and the caller
 * must then set the address to null for it to close.
 */
import { useI18n } from '@/i18n/i18n'
import { AppModal } from '@/ui/kit/AppModal'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './SecretPhotoFull.module.css'

/** A photo over the whole window, until it is pressed. */
export function SecretPhotoFull({ address, onClose }: { address: string | null; onClose: () => void }) {
  const { common } = useI18n().text
  return (
    <AppModal
      visible={address !== null}
      transparent
      animationType="fade"
      accessibilityLabel={common.close}
      onRequestClose={onClose}
    >
      {address && (
        <Pressable
          className={css.cover}
          accessibilityLabel={common.close}
          data-testid="secret-photo-full"
          onPress={onClose}
        >
          <img src={address} alt="" draggable={false} />
          <span className={css.close}>
            <Icon name="close" size={24} />
          </span>
        </Pressable>
      )}
    </AppModal>
  )
}
