/*
 * Renders nothing: mounting it calls maybeInviteToSky once, with the messenger and the texts of
 * the language in use at that moment.
 */
import { useEffect } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useMessenger } from '@/providers/messenger/context'
import { maybeInviteToSky } from './invitation'

export function Invitation() {
  const { sky } = useI18n().text
  const api = useMessenger()
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => void maybeInviteToSky(api, { invite: sky.invite, action: sky.inviteAction }), [])
  return null
}
