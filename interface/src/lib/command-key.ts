const isApple = () => /Mac|iPad/.test(navigator.platform || navigator.userAgent)

export const commandKey = () => (isApple() ? '⌘' : 'Ctrl')

/** As menus write it: "⌘V" or "Ctrl+V". */
export const withCommandKey = (key: string) => `${commandKey()}${isApple() ? '' : '+'}${key}`
