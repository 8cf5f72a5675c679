/** How long to wait for a window that may be closing: a page is loaded anew while the one before still ends. */
const CLOSING_MS = 300

const held = new Set<string>()

/** Makes something with a name this window's for as long as that is open; false when it is another's. */
export async function hold(name: string): Promise<boolean> {
  const { locks } = navigator
  // Pages that another computer serves without encryption have none: see `tellTaken`.
  if (held.has(name) || !locks) return true
  const isFree = await new Promise<boolean>((resolve) => {
    const holdOn = () => {
      resolve(true)
      return new Promise(() => {})
    }
    locks
      .request(name, { signal: AbortSignal.timeout(CLOSING_MS) }, holdOn)
      .catch((error: unknown) => resolve((error as Error).name !== 'TimeoutError'))
  })
  if (isFree) held.add(name)
  return isFree
}

const TAKEN = 'orvenix-taken-names'

/** Where windows can't hold what is theirs, one may take over what another still uses. That one is told. */
export function tellTaken(name: string): void {
  if (navigator.locks) return
  const windows = new BroadcastChannel(TAKEN)
  windows.postMessage(name)
  windows.close()
}

export function onTaken(name: string, listener: () => void): void {
  if (navigator.locks) return
  new BroadcastChannel(TAKEN).addEventListener('message', ({ data }) => {
    if (data === name) listener()
  })
}
