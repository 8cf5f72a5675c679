const NAMES = ['localhost', '127.0.0.1', '[::1]']

/** Whether a web address is one of this computer itself, which is there without any network. */
export function isLoopback(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, hostname } = new URL(address)
  return ['http:', 'https:'].includes(protocol) && NAMES.includes(hostname)
}

/** Names the computer behind a core service's address for good: on this one, each start can take another port. */
export const computerOf = (address: string): string => (isLoopback(address) ? 'this' : address)
