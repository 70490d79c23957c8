import { parseRich } from './rich'
import { searchForm } from './search-form'

/**
 * A message, or what is searched for in messages, as searches compare it: without its marks, hidden words too. The
 * server has `app.message_form`.
 */
export const messageForm = (text: string) => searchForm(parseRich(text).plain || text)
