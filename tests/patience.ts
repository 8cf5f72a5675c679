import { vi } from 'vitest'

/**
 * How long tests wait for what should come, in milliseconds. It only ends what hangs: a busy machine must not fail a test.
 * Whoever writes one has less: `PATIENCE=5000 npx vitest run --retry=0 …`.
 */
export const PATIENCE = Number(globalThis.process?.env?.['PATIENCE'] ?? 120_000)

// No setting gives it to vi.waitFor and vi.waitUntil, which by themselves wait for a second.
const { waitFor, waitUntil } = vi
vi.waitFor = (check, options) => waitFor(check, patient(options))
vi.waitUntil = (check, options) => waitUntil(check, patient(options))

const patient = (options?: number | object) =>
  typeof options === 'number' ? options : { timeout: PATIENCE, ...options }
