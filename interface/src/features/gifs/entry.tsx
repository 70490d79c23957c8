import { lazyView } from '@/ui/kit/lazy-view'

// GIFs: to be found by words, to be sent or to stand as a reaction, and the person's own, which they keep. Whoever
// serves the page answers the search (`scripts/gifs.mjs`); a release names an outside service by `VELMO_TOOLS_URL`
// and `VELMO_GIF_HOST`. As a reaction or in a text a GIF has an id of the form `gif/<codes>`.

export const GifGrid = lazyView(async () => (await import('./GifGrid')).GifGrid)
