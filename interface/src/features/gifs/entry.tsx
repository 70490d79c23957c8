import { lazyView } from '@/ui/kit/lazy-view'

// GIFs: to be found by words, to be sent or to stand as a reaction, and the person's own, which they keep.

export const GifGrid = lazyView(async () => (await import('./GifGrid')).GifGrid)
