import { record } from '@orvenix/common/record'
import type { Shell, ShellWindow } from '../shell/shell.ts'

/** A refusal. The caller gets it as the status and the text of the answer. */
export class BridgeError extends Error {
  override name = 'BridgeError'
  readonly status: number

  constructor(status: number, message: string) {
    super(message)
    this.status = status
  }
}

/** A window as the bridge uses it. */
export type BridgeWindow = Pick<ShellWindow, 'id' | 'info' | 'runScript' | 'sendInput' | 'capture' | 'focusPage'>

export interface BridgeDeps {
  shell: Pick<Shell, 'version' | 'packaged'> & {
    windows(): BridgeWindow[]
    focusedWindow(): BridgeWindow | null
  }
  /** Why the bridge is on: somebody asked for it, or this is a development run. */
  mode: 'env' | 'dev'
  /** What callers have to show: the token of the core service as it is now, or null while none is ready. */
  token(): string | null
}

// Readers of what a caller sends, which can be anything.

export const obj = (value: unknown): Record<string, unknown> => record(value) ?? {}

export function num(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}

export const str = (value: unknown): string | undefined => (typeof value === 'string' && value ? value : undefined)

export const within = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value))
