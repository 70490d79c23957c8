import type { MediaApi } from '@/lib/messenger/areas/media'
import type { Remote } from './core/remote'
import { filmsAndFiles } from './media/films-and-files'
import { forwarding } from './media/forwarding'
import { photos } from './media/photos'

export const media = (remote: Remote): MediaApi => ({
  ...photos(remote),
  ...filmsAndFiles(remote),
  ...forwarding(remote),
})
