/**
 * Renders nothing and takes no props, wherever it is placed.
 */
export const NoteFloating = () => null
