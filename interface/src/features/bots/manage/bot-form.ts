import type { Bot, BotCommand } from '@/lib/messenger/areas/bots'
import { cutText } from '@/lib/text/cut'

export const NAME_LENGTH = 64
export const HANDLE_LENGTH = 20

/** The texts of a bot as one edits them; of the commands one stands in each line. */
export type BotForm = Record<
  'name' | 'description' | 'shortDescription' | 'commands' | 'inlinePlaceholder',
  string
>

export const formOf = (bot: Bot): BotForm => ({
  name: bot.name,
  description: bot.description,
  shortDescription: bot.shortDescription,
  commands: bot.commands
    .map(({ command, description }) => [command, description].filter(Boolean).join(' — '))
    .join('\n'),
  inlinePlaceholder: bot.inlinePlaceholder,
})

const names = ['name', 'description', 'shortDescription', 'commands', 'inlinePlaceholder'] as const

export const sameForm = (one: BotForm, other: BotForm) => names.every(name => one[name] === other[name])

/** What was typed while it was being saved stays. */
export const takeSaved = (now: BotForm, sent: BotForm, saved: BotForm) =>
  Object.fromEntries(names.map(name => [name, (now[name] === sent[name] ? saved : now)[name]])) as BotForm

/** "ping-pong" is one word: a hyphen separates only with room around it. */
const SEPARATOR = /\s*[—–]\s*|\s+-\s+/

export const MOST_COMMANDS = 100

/** The commands, or the first thing that can't be one, or the first one too many. */
export function parseCommandLines(text: string): BotCommand[] | { bad: string } | { excess: string } {
  const commands: BotCommand[] = []
  for (const line of text.split('\n').map(each => each.trim())) {
    if (!line) continue
    const [first = '', ...rest] = line.split(SEPARATOR)
    const command = first.replace(/^\//, '').trim().toLowerCase()
    if (!/^[a-z0-9_]{1,32}$/.test(command)) return { bad: first }
    if (commands.length === MOST_COMMANDS) return { excess: first }
    commands.push({ command, description: cutText(rest.join(' — ').trim(), 0, 256) })
  }
  return commands
}

export const cleanHandle = (typed: string) => typed.trim().toLowerCase().replace(/^@/, '')

export const isBotHandle = (handle: string) => /^[a-z][a-z0-9_]{0,16}bot$/.test(handle)

/** Its number, and how it ends. */
export const maskedToken = (token: string) =>
  `${token.slice(0, token.indexOf(':'))}:${'•'.repeat(12)}${token.slice(-4)}`
