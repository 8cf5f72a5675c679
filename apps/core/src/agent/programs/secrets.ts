/** The same text without keys: agents repeat theirs when a service refuses them, and what they say is stored and shown. */
export function withoutSecrets(text: string, env: NodeJS.ProcessEnv = process.env): string {
  const known = Object.entries(env).flatMap(([name, value = '']) =>
    /key|token|secret|password/i.test(name) && value.length >= 8 ? value : [],
  )
  const rest = known.reduce((shorter, value) => shorter.replaceAll(value, '…'), text)
  return rest.replace(/\b(Bearer\s+|(?:sk|xai)-)[\w.~+/=-]{8,}/gi, '$1…')
}
