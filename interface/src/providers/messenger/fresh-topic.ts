let topics = 0

/** A name for a live channel that no other subscription of this page has, however often it is opened. */
export function freshTopic(name: string): string {
  topics += 1
  return `${name}:${topics}`
}
