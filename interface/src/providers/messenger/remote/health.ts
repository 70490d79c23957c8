/** Whether the live channel has just shown that it works. Without a backend it never has: nobody relies on it. */
export const realtimeHealthy = (): boolean => false
