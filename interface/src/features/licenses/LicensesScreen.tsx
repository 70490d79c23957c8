/*
 * Hands the package data of the virtual:licenses module to the list, inside a narrow screen.
 */
import licenses from 'virtual:licenses'
import { useI18n } from '@/i18n/i18n'
import { Screen } from '@/ui/kit/Screen'
import { LicenseList } from './LicenseList'

export const LicensesScreen = () => (
  <Screen title={useI18n().text.settings.licenses} narrow>
    <LicenseList data={licenses} />
  </Screen>
)
