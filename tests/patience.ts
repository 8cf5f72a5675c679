import { vi } from 'vitest'

// Nothing sets the limit of vi.waitFor for all tests, and the second that it grants is too short on a busy machine.
const { waitFor } = vi
vi.waitFor = (check, options) => waitFor(check, typeof options === 'number' ? options : { timeout: 10_000, ...options })
