type Titles = Record<'pong' | 'ttt' | 'four' | 'checkers' | 'chess' | 'durak', string>

/** What people call the game that a link leads to. */
export const gameTitle = ({ games }: { games: Titles }, game: string) => games[game as keyof Titles]
