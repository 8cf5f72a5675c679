const NAMES = ['localhost', '127.0.0.1', '[::1]']

/** Whether a web address is one of this computer itself, which is there without any network. */
export function isLoopback(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, hostname } = new URL(address)
  return ['http:', 'https:'].includes(protocol) && NAMES.includes(hostname)
}
