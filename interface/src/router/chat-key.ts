import { type Params, textOf } from './params'

let keepApart = () => false
let calls = 0

/** While the rule answers yes, every opened chat gets a screen of its own. */
export function keepChatsApartWhile(rule: () => boolean) {
  keepApart = rule
}

export function chatScreenKey(_route: string, { id, topic, focus }: Params): string {
  const key = [id, topic, focus].map(textOf).join('|')
  return keepApart() ? `${key}|${++calls}` : key
}
