/*
 * Merges photos, films and files, and forwarding into one media interface over a shared `remote`,
 * and adds the lookup of the message that holds a file.
 */
import type { MediaApi } from '@/lib/messenger/areas/media'
import { answerOf } from './core/answer'
import type { Remote } from './core/remote'
import { filmsAndFiles } from './media/films-and-files'
import { forwarding } from './media/forwarding'
import { photos } from './media/photos'
import { holderOf } from './media/sent'

export const media = (remote: Remote): MediaApi => ({
  ...photos(remote),
  ...filmsAndFiles(remote),
  ...forwarding(remote),
  messageWithFile: file => answerOf(holderOf(remote, file)),
})
