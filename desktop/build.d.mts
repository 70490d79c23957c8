export function buildShell(outDir?: string, settings?: Record<string, string>): Promise<void>
export function buildStandIn(outDir?: string): Promise<void>
