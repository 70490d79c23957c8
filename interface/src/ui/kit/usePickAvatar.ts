import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { AvatarPickError, pickAvatar } from '@/lib/media/pick-avatar'

/** `pickAvatar`, which then also answers null for what can't be used: the person has been told why. */
export function usePickAvatar(): typeof pickAvatar {
  const { avatars, common } = useI18n().text
  return wish =>
    pickAvatar(wish).catch(error => {
      if (error instanceof AvatarPickError) notice(avatars[error.reason], avatars[`${error.reason}Copy`])
      else notice(common.error, errorText(error, common.retry))
      return null
    })
}
