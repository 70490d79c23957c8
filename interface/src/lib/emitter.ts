export type Emitter<T> = {
  /** The same listener counts once. The answer takes it away. */
  on(listener: (value: T) => void): () => void
  emit(value: T): void
}

export function createEmitter<T = void>(): Emitter<T> {
  const listeners = new Set<(value: T) => void>()
  return {
    on(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    emit(value) {
      for (const listener of [...listeners]) listener(value)
    },
  }
}
