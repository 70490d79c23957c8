// Video notes and their posters. A page keeps no copies of its own beside the browser's: whoever asks plays from the
// network.

export const NOTE_CACHE_MAX_BYTES = 0

export const cachedPoster = (_id: string): string | null => null
export const keepPoster = async (_id: string, _address: string): Promise<string | null> => null
export const adoptPoster = (_id: string, _localAddress: string) => {}
export const forgetPosters = () => {}

export const cachedNote = (_id: string): string | null => null
export const keepNote = async (_id: string, _address: string): Promise<string | null> => null
export const adoptNote = (_id: string, _localAddress: string): string | null => null
