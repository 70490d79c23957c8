import { useI18n } from '@/i18n/i18n'
import { copyLink, shareLink } from '@/lib/share-sheet'

export function useInviteActions() {
  const { copied } = useI18n().text.invite
  return {
    copy: (url: string) => void copyLink(url, copied),
    share: (url: string) => void shareLink(url, copied),
  }
}
