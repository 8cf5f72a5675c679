import { type ComponentType, memo } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { CoreClient } from '../../apps/desktop/data/connection/client.ts'
import { CoreProvider } from '../../apps/desktop/data/connection/provider.tsx'
import { Markdown } from '../../apps/desktop/ui/widgets/markdown.tsx'
import { compare, type Peers } from '../compare.ts'

const SECTION = `## Power stage

The **buck converter** (U3) runs at 2.1 MHz, so the inductor L1 can stay at 2.2 µH. Keep the loop of \`C12\`, U3 and L1 short; see [the data sheet](https://example.org/ds.pdf).

1. Move C12 next to pin 4 of U3.
2. Pour copper on *B.Cu* below the stage, with at least six vias.
3. Run the rule check again.

| Part | Value | Net |
|---|---|---|
| C12 | 10 µF | +3V3 |
| L1 | 2.2 µH | SW |

\`\`\`python
for part in board.parts:
    if part.ref.startswith("C"):
        print(part.ref, part.value, part.position)
\`\`\`

`
const LAST_PARAGRAPH = 'ground plane '.repeat(20)
const PIECE = 'copper, 16 chars'
const PIECES = 20

const client = new CoreClient({ baseUrl: 'http://localhost', token: '', fetch: () => new Promise(() => {}) })
const earlier = Array.from({ length: 499 }, (_, index) => SECTION.slice(0, 200 + (index % 300)))

/** One more piece of an answer at the end of a conversation of 500 messages, until the page has its new layout. */
export default async function markdown(peers: Peers) {
  for (const length of [4000, 48_000]) {
    const answer = `${SECTION.repeat(length / SECTION.length).padEnd(length)}\n\n${LAST_PARAGRAPH}`
    const drawnWith = (Answer: ComponentType<{ text: string }>) => pieces(conversation(Answer), answer)
    await compare(`A piece of 16 characters, answer of ${length} characters`, {
      floor: { 'append to the last text node and lay out': pieces(plainText(answer), answer) },
      ours: { 'kit/markdown': drawnWith(Markdown) },
      peers: peers['answers']?.(drawnWith),
    })
    document.body.replaceChildren()
  }
}

/** The time for each of a row of pieces. Whatever a library puts off is counted as well. */
const pieces = (show: (answer: string) => void, answer: string) => async () => {
  const draw = async (count: number) => {
    show(answer + PIECE.repeat(count))
    for (let task = 0; task < 3; task++) {
      layOut()
      await nextTask()
    }
  }
  await draw(0)
  await draw(0)
  const start = performance.now()
  for (let count = 1; count <= PIECES; count++) await draw(count)
  return { ms: (performance.now() - start) / PIECES }
}

const layOut = () => document.body.scrollHeight

const nextTask = () =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = resolve
    port2.postMessage(null)
  })

function box(): HTMLElement {
  const element = document.body.appendChild(document.createElement('main'))
  element.style.cssText = 'position: absolute; width: 800px; height: 700px; overflow: auto; contain: strict'
  return element
}

function plainText(answer: string): (answer: string) => void {
  const page = box()
  for (const paragraph of [...earlier, ...answer.split(/\n\n/)]) {
    page.appendChild(document.createElement('p')).textContent = paragraph
  }
  const last = page.lastChild!.firstChild as Text
  return (text) => {
    const grown = text.slice(answer.length - LAST_PARAGRAPH.length)
    if (grown.length > last.length) last.appendData(grown.slice(last.length))
    else last.data = grown
  }
}

function conversation(Answer: ComponentType<{ text: string }>): (answer: string) => void {
  const root = createRoot(box())
  return (answer) =>
    flushSync(() =>
      root.render(
        <CoreProvider client={client} subscribe={noEvents}>
          {earlier.map((text, index) => (
            <Message key={index} text={text} />
          ))}
          <Answer text={answer} />
        </CoreProvider>,
      ),
    )
}

const noEvents = () => ({ close() {} })

const Message = memo(function Message({ text }: { text: string }) {
  return <p>{text}</p>
})
