let visible: string | null = null

/** The conversation that the person looks at: its notifications stay silent. */
export function setVisibleConversation(id: string | null) {
  visible = id
}

export const visibleConversation = () => visible
