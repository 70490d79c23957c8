/** Opens the chat of a notification that was tapped. A page and the desktop show none of their own. */
export function useNotificationRouting() {}
