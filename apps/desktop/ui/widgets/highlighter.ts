import { createHighlighterCore } from 'shiki/core'
import { createJavaScriptRegexEngine } from 'shiki/engine/javascript'
import { bundledLanguages } from 'shiki/langs'
import dark from 'shiki/themes/github-dark.mjs'
import light from 'shiki/themes/github-light.mjs'

const highlighter = createHighlighterCore({
  themes: [light, dark],
  engine: createJavaScriptRegexEngine({ forgiving: true }),
})

/** Markup whose parts carry the colours of both themes. A language that isn't known is plain text. */
export async function highlight(code: string, language: string): Promise<string> {
  const { codeToHtml, loadLanguage } = await highlighter
  const known = Object.hasOwn(bundledLanguages, language) ? (language as keyof typeof bundledLanguages) : null
  if (known) await loadLanguage(bundledLanguages[known])
  return codeToHtml(code, {
    lang: known ?? 'text',
    themes: { light: 'github-light', dark: 'github-dark' },
    defaultColor: false,
    // How much is highlighted depends on the line, not on the machine: the usual limit of half a second leaves the first code
    // on a busy one without colours, and that result is kept.
    tokenizeTimeLimit: 0,
    tokenizeMaxLineLength: 20_000,
  })
}
