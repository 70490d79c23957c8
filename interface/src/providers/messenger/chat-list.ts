/** Messages in chats that aren't archived. 0 until there is a list of chats to count them in. */
export const useUnreadTotal = (): number => 0

/** Whether the person is selecting chats. */
export const useSelectMode = (): boolean => false
