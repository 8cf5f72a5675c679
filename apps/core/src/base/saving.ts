import { AsyncLocalStorage } from 'node:async_hooks'

interface Call {
  signal: AbortSignal
  /** Hears when the call begins to save something. */
  saves?: (() => void) | undefined
}

// Calls save in turn with others, and may be stopped while they wait or work. So whatever saves asks for itself, and no call
// can forget to.
const calls = new AsyncLocalStorage<Call>()

/** Runs a call: once its signal has fired, nothing that it does begins to save. */
export const stoppable = <T>(call: Call, run: () => Promise<T>): Promise<T> => calls.run(call, run)

/** Whoever saves something begins with this, and then goes on to the end. */
export function beginToSave(): void {
  const call = calls.getStore()
  call?.signal.throwIfAborted()
  call?.saves?.()
}

/** For what tells how a stopped call has ended. */
export const evenIfStopped = <T>(save: () => Promise<T>): Promise<T> => calls.exit(save)
