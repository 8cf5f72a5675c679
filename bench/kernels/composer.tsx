import type { MessageRecord } from '@orvenix/model/threads'
import { Settings } from '@orvenix/model/settings'
import { createRoot } from 'react-dom/client'
import '../../apps/desktop/ui/kit/styles/app.css'
import { CoreClient } from '../../apps/desktop/data/connection/client.ts'
import { CoreProvider } from '../../apps/desktop/data/connection/provider.tsx'
import { ThreadView } from '../../apps/desktop/ui/chat/embed/thread-view.tsx'
import { useUiStore } from '../../apps/desktop/ui/state/ui-store.ts'
import { compare } from '../compare.ts'

const MESSAGES = 1500
const WORDS = 'The regulator gets too hot at 2 A. Move it away from the connector and add copper. '
const LONGEST = 400

const thread = { id: 't', projectId: null, title: 'Power stage', agentId: 'claude', model: null, runs: [] }

const messages = Array.from({ length: MESSAGES }, (_, index): MessageRecord => {
  const text = index % 2 ? `## Step ${index}\n\n${WORDS.repeat(4)}\n\n- \`U1\` is cooler\n- \`C3\` stays` : WORDS
  const parts: MessageRecord['parts'] = [{ type: 'text', text }]
  if (index % 6 === 1) {
    parts.unshift({ type: 'tool_use', id: `c${index}`, name: 'pcb_place', input: { reference: 'U1', x: index } })
    parts.push({ type: 'tool_result', id: `c${index}`, output: { saved: true } })
  }
  const [role, runId] = index % 2 ? (['assistant', `r${index}`] as const) : (['user', null] as const)
  return { id: `m${index}`, threadId: 't', role, contentMd: text, parts, runId, createdAt: '2031-07-04T10:00:00Z' }
})

const ANSWERS: Record<string, unknown> = {
  '/threads/t': thread,
  '/threads/t/messages': messages,
  '/settings': Settings.parse({}),
  '/doctor': { agents: [] },
}

/** One key typed below a long conversation, until the page is laid out again. */
export default async function kernel() {
  const client = new CoreClient({
    baseUrl: 'http://localhost',
    token: '',
    fetch: async (url) => Response.json(ANSWERS[new URL(url as string).pathname] ?? []),
  })
  useUiStore.getState().setActiveThread('t')
  const page = document.body.appendChild(document.createElement('main'))
  page.style.cssText = 'display: grid; grid-template-rows: 850px 50px'
  const chat = page.appendChild(document.createElement('div'))
  const plain = page.appendChild(document.createElement('textarea'))
  createRoot(chat).render(
    <CoreProvider client={client} subscribe={() => ({ close() {} })}>
      <ThreadView />
    </CoreProvider>,
  )
  while (!chat.querySelector('[data-message-id]')) await new Promise((resolve) => setTimeout(resolve, 50))
  await new Promise((resolve) => setTimeout(resolve, 100)) // the rows near those on show follow
  const field = chat.querySelector('textarea')!

  const typeInto = (element: HTMLTextAreaElement) => () => {
    if (document.activeElement !== element) element.focus()
    if (element.value.length >= LONGEST) {
      element.select()
      document.execCommand('insertText', false, 'Go on. ')
    }
    const start = performance.now()
    document.execCommand('insertText', false, 'x')
    const height = document.body.offsetHeight // lays out
    return { height, ms: performance.now() - start }
  }
  await compare(`One key typed below ${MESSAGES} messages`, {
    floor: { 'a plain field on the same page': typeInto(plain) },
    ours: { 'ui/chat/composer': typeInto(field) },
  })
}
