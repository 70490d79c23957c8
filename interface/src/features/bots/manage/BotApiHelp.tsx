/*
 * Shows the address of the bot server and ready samples for three bot libraries, each with a
 * button that copies it. Every sample is built twice, once with the real token for copying and
 * once with the text that may be seen, and `CodeBox` gets both.
 */
import { useI18n } from '@/i18n/i18n'
import { copyPressed } from '@/lib/clipboard'
import { config } from '@/lib/config'
import { ListHeader } from '@/ui/kit/ListGroup'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './manage.module.css'

/**
 * The samples differ in what they append, as each library builds its addresses differently.
 * python-telegram-bot puts the token straight after its base, so that one has to end in `/bot`
 * without a slash.
 */
export const BOT_API_URL = `https://${config.webHost}/botapi`

/**
 * Fills the samples as long as there is no token, so that they stay complete code.
 */
const NO_TOKEN = '123456789:TOKEN'

/** How the usual libraries are told where to find the bot's server. */
export const botExamples = (token: string) => [
  {
    title: 'aiogram 3 (Python)',
    code: `from aiogram import Bot, Dispatcher
from aiogram.client.session.aiohttp import AiohttpSession
from aiogram.client.telegram import TelegramAPIServer

session = AiohttpSession(
    api=TelegramAPIServer.from_base("${BOT_API_URL}")
)
bot = Bot("${token}", session=session)
dp = Dispatcher()`,
  },
  {
    title: 'python-telegram-bot',
    code: `from telegram.ext import Application

app = (
    Application.builder()
    .token("${token}")
    .base_url("${BOT_API_URL}/bot")
    .base_file_url("${BOT_API_URL}/file/bot")
    .build()
)`,
  },
  {
    title: 'Telegraf (Node.js)',
    code: `import { Telegraf } from "telegraf"

const bot = new Telegraf("${token}", {
  telegram: { apiRoot: "${BOT_API_URL}/" },
})
bot.start(ctx => ctx.reply("Hello!"))
bot.launch()`,
  },
]

type Props = {
  token?: string | null
  /** What stands in the samples; what is copied has the token itself. */
  shown?: string | null
}

/** How a program is connected to a bot. */
export function BotApiHelp({ token, shown = token }: Props) {
  const { bots } = useI18n().text
  // Same function, same order: the n-th entry here belongs to the n-th sample that is copied. A
  // `shown` that is left out follows `token`, whereas null shows `NO_TOKEN`.
  const seen = botExamples(shown ?? NO_TOKEN)
  return (
    <div className={css.help}>
      <ListHeader>{bots.helpTitle}</ListHeader>
      <Txt className={css.helpCopy} variant="callout" tone="muted">
        {bots.helpCopy}
      </Txt>
      <CodeBox code={BOT_API_URL} />
      {botExamples(token ?? NO_TOKEN).map(({ title, code }, n) => (
        <CodeBox key={title} title={title} code={code} shown={seen[n]!.code} />
      ))}
    </div>
  )
}

/**
 * What is copied is `code`, even where `shown` differs from it. Without a title the code itself
 * takes the place beside the copy button; with one it stands below.
 */
function CodeBox({ title, code, shown = code }: { title?: string; code: string; shown?: string }) {
  const { bots, chat } = useI18n().text
  const lines = (
    <pre className={css.code} dir="ltr" lang="en">
      {shown}
    </pre>
  )
  return (
    <div className={css.box}>
      <div className={css.boxHead}>
        {title ? (
          <Txt variant="caption" tone="muted" lang="en">
            {title}
          </Txt>
        ) : (
          lines
        )}
        <Pressable
          className={css.copy}
          hitSlop={6}
          accessibilityLabel={title ? `${bots.copyCode}: ${title}` : bots.copyCode}
          onPress={() => void copyPressed(code, chat.copied)}
        >
          {bots.copyCode}
        </Pressable>
      </div>
      {title && lines}
    </div>
  )
}
