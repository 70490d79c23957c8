/**
 * Types the build functions of `build.mjs` for TypeScript callers, with settings as text by name.
 */
type Settings = Record<string, string>

export function bundle(
  entry: string,
  outDir: string,
  name: string,
  options?: { format?: 'cjs' | 'iife'; settings?: Settings },
): Promise<void>
export function buildShell(outDir?: string, settings?: Settings): Promise<void>
export function buildStandIn(outDir?: string): Promise<void>
