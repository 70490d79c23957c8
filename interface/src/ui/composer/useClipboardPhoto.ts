const nothing = { shown: false, read: async () => null, hide() {} }

/**
 * The copied picture that a chat may offer to send. No browser lets a page look at the clipboard before somebody
 * pastes, so none of our windows ever has one.
 */
export const useClipboardPhoto = (_enabled: boolean) => nothing
