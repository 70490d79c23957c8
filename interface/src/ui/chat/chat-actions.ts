import type { BubbleProps } from '@/ui/message/bubble-props'

type CallbackName = {
  [Name in keyof BubbleProps]-?: NonNullable<BubbleProps[Name]> extends (...args: never) => unknown
    ? Name
    : never
}[keyof BubbleProps]

type WithId<Callback> = Callback extends (...args: infer Args) => infer Answer
  ? (messageId: string, ...args: Args) => Answer
  : never

/**
 * What can be done with a message, by the name of the bubble's callback. Made once: each looks up the message and what
 * is allowed when it runs, and does nothing when the message has gone.
 */
export type ChatActions = { [Name in CallbackName]?: WithId<NonNullable<BubbleProps[Name]>> }
