import { useEffect, useState } from 'react'
import { useCopy } from './use-copy.ts'

const REST_MS = 250
const COPIED_MS = 1200

/** What has been highlighted, by language and code. */
const highlightCache = new Map<string, string>()

/** The highlighter is a part of the page that is loaded once, when it is first needed. */
let highlighter: Promise<typeof import('./highlighter.ts')> | undefined
export const loadHighlighter = () => (highlighter ??= import('./highlighter.ts'))

/** Code with its colours. While it grows it is left alone: it is highlighted once it has stood still. */
export function CodeBlock({ code, lang }: { code: string; lang: string }) {
  const markup = useHighlighted(code, lang)
  return (
    <div className="group relative">
      {markup === null ? (
        <pre>
          <code>{code}</code>
        </pre>
      ) : (
        <div dangerouslySetInnerHTML={{ __html: markup }} />
      )}
      <div className="absolute top-1 right-1 flex items-center gap-2 rounded-md bg-code px-1.5 text-2xs text-muted opacity-0 group-focus-within:opacity-100 group-hover:opacity-100">
        <span className="font-mono">{lang}</span>
        <CopyButton text={code} />
      </div>
    </div>
  )
}

function useHighlighted(code: string, lang: string): string | null {
  const key = `${lang} ${code}`
  const known = highlightCache.get(key)
  const [shown, setShown] = useState<string | null>(known ?? null)
  if (known !== undefined && known !== shown) setShown(known)

  useEffect(() => {
    if (highlightCache.has(key)) return undefined
    let current = true
    const highlight = async () => {
      let markup: string | null = null // plain text, if anything fails
      try {
        markup = await (await loadHighlighter()).highlight(code, lang)
        highlightCache.set(key, markup)
      } catch (error) {
        console.warn('[highlighter]', error)
      }
      if (current) setShown(markup)
    }
    const timer = setTimeout(() => void highlight(), REST_MS)
    return () => {
      current = false
      clearTimeout(timer)
    }
  }, [key, code, lang])
  return known ?? shown
}

function CopyButton({ text }: { text: string }) {
  const { isCopied, copy } = useCopy(text, COPIED_MS)
  return (
    <button type="button" className="py-1 hover:text-fg" onClick={copy}>
      {isCopied ? 'copied' : 'copy'}
    </button>
  )
}
