import { useEffect, useState } from 'react'

const REST_MS = 400

/** Read aloud and not shown: what others see for themselves. Of a text that changes quickly, only the last is said. */
export function Spoken({ children: text }: { children: string }) {
  const [said, setSaid] = useState('')
  useEffect(() => {
    const timer = setTimeout(() => setSaid(text), REST_MS)
    return () => clearTimeout(timer)
  }, [text])
  return (
    <span role="status" className="sr-only">
      {said}
    </span>
  )
}

/** For a text that is shown as well: what goes by itself ("Saving…") isn't read aloud, but how it has ended. */
export const livenessOf = (text: string) => (text.endsWith('…') ? 'off' : 'polite')
