import { useEffect, useState } from 'react'
import { useCore } from '../../data/connection/provider.tsx'
import { copyText } from './clipboard.ts'

/** Copies a text on request. That it has worked is told for a while; that it hasn't, until the next time. */
export function useCopy(text: string, toldMs: number) {
  const { host } = useCore()
  const [outcome, setOutcome] = useState<'copied' | 'failed'>()
  const isCopied = outcome === 'copied'
  useEffect(() => {
    if (!isCopied) return undefined
    const timer = setTimeout(() => setOutcome(undefined), toldMs)
    return () => clearTimeout(timer)
  }, [isCopied, toldMs])
  const copy = () =>
    void copyText(host, text).then(
      () => setOutcome('copied'),
      () => setOutcome('failed'),
    )
  return { isCopied, hasFailed: outcome === 'failed', copy }
}
