type Handlers = {
  answer(callId: string, conversationId: string, video: boolean): void
  end(callId: string, answered: boolean): void
  ring(callId: string): void
}

// The system's own call screen, where a platform has one. A page and the desktop have none, so nothing happens here
// and the handlers are never called.

export async function setupNativeCalls(_handlers: Handlers, _options: { appName: string; ringing: string }) {}
export function startNativeCall(_callId: string, _conversationId: string, _title: string, _video: boolean) {}
export function nativeCallConnected(_callId: string) {}
export function closeNativeCall(_callId: string) {}
export const ringsNatively = (_callId: string) => false
