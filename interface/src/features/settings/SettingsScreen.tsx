/*
 * Shows one settings section under its title, both looked up by the section's name.
 */
import type { ComponentType } from 'react'
import { useI18n } from '@/i18n/i18n'
import { Screen } from '@/ui/kit/Screen'
import { ChatsSection } from './ChatsSection'
import { DataSection } from './DataSection'
import { MainSection } from './MainSection'
import { NotificationsSection } from './NotificationsSection'
import { PrivacySection } from './PrivacySection'

export type Section = 'main' | 'notifications' | 'privacy' | 'chats' | 'data'

/**
 * Typed by Section, so a new name doesn't compile until it has a component here and a title below.
 */
const sections: Record<Section, ComponentType> = {
  main: MainSection,
  notifications: NotificationsSection,
  privacy: PrivacySection,
  chats: ChatsSection,
  data: DataSection,
}

export function SettingsScreen({ section }: { section: Section }) {
  const { settings } = useI18n().text
  const titles: Record<Section, string> = {
    main: settings.title,
    notifications: settings.sectionNotifications,
    privacy: settings.sectionPrivacy,
    chats: settings.sectionChats,
    data: settings.sectionData,
  }
  // The capital letter matters: JSX would take a lowercase name for an HTML element.
  const Rows = sections[section]
  return (
    <Screen title={titles[section]}>
      <Rows />
    </Screen>
  )
}
