export const AppLockWatcher = () => null
export const AppLockLayer = () => null
