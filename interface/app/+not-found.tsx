/*
 * Tells the person that an address leads nowhere and offers the chats. The button replaces the
 * route, so that going back doesn't end up here again.
 */
import { useI18n } from '@/i18n/i18n'
import { router } from '@/router/router'
import { EmptyState } from '@/ui/kit/EmptyState'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import css from './not-found.module.css'

export default function NotFoundScreen() {
  const { notFound } = useI18n().text
  return (
    <main className={css.screen}>
      <EmptyState icon="compass-outline" title={notFound.title} copy={notFound.copy} />
      <PrimaryButton
        label={notFound.action}
        icon="home-outline"
        onPress={() => router.replace('/(tabs)/chats')}
      />
    </main>
  )
}
