import { colorForId } from '@/theme/tokens'
import { type DemoState, ME } from './records'

/** The bot that shows without a server what bots can do. */
export const DEMO_BOT = 'p-demobot'
export const DEMO_BOT_NAME = 'Демо-бот'

const MET_MS = 180_000

/** Whoever has the demo from before there were bots meets it as well. */
export function meetDemoBot({ people, conversations }: DemoState) {
  if (!people.some(({ id }) => id === DEMO_BOT))
    people.push({
      id: DEMO_BOT,
      velmoId: 'demobot',
      displayName: DEMO_BOT_NAME,
      avatarColor: colorForId(DEMO_BOT),
      isBot: true,
      botOwner: ME,
    })
  if (conversations.some(({ id }) => id === 'c-demobot')) return
  const at = new Date(Date.now() - MET_MS).toISOString()
  conversations.push({
    id: 'c-demobot',
    kind: 'dm',
    title: null,
    memberIds: [ME, DEMO_BOT],
    updatedAt: at,
    readAt: at,
  })
}
