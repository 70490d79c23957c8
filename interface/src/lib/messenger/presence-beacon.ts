type Call = () => Promise<unknown>

type Line = {
  closed: boolean
  /** Calls under way. */
  opening: number
  closing: Promise<unknown> | null
  /** To be sent once more when the openings under way have ended: one of them may arrive last. */
  again: Call | null
}

async function quietly(call: Call): Promise<void> {
  try {
    await call()
  } catch {
    // The next beat or the server's own clock puts it right.
  }
}

/** Tells the server "open" and "closed" so that its last word about a chat is the one that was asked last. */
export function createPresenceBeacon() {
  const lines = new Map<string, Line>()

  function lineOf(key: string): Line {
    const line = lines.get(key) ?? { closed: false, opening: 0, closing: null, again: null }
    lines.set(key, line)
    return line
  }

  function sendClose(line: Line, call: Call): Promise<void> {
    const sent = quietly(call)
    const all = Promise.all([line.closing, sent]).then(() => {
      if (line.closing === all) line.closing = null
    })
    line.closing = all
    return sent
  }

  return {
    async open(key: string, call: Call): Promise<void> {
      const line = lineOf(key)
      line.closed = false
      line.again = null
      while (line.closing) await line.closing
      if (line.closed) return
      line.opening += 1
      await quietly(call)
      line.opening -= 1
      const { again } = line
      if (!line.closed || line.opening || !again) return
      line.again = null
      void sendClose(line, again)
    },
    async close(key: string, call: Call): Promise<void> {
      const line = lineOf(key)
      if (line.closed) {
        await line.closing
        return
      }
      line.closed = true
      if (line.opening) line.again = call
      await sendClose(line, call)
    },
  }
}
