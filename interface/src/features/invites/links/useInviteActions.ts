import { useI18n } from '@/i18n/i18n'
import { copyLink, shareLink } from '@/lib/share-sheet'

export function useInviteActions() {
  const { copied } = useI18n().text.invite
  return {
    copy: (url: string) => void copyLink(url, copied),
    /** Whoever closes the system's sheet has the link copied. */
    async share(url: string) {
      if ((await shareLink(url, copied)) === 'cancelled') await copyLink(url, copied)
    },
  }
}
