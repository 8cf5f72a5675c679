/*
 * Passes one fixed answer through the app's Markdown widget, so that the styles of long text can
 * be seen together.
 */
import { Markdown } from '../../widgets/markdown.tsx'
import { Section } from '../section.tsx'

/**
 * Backticks are escaped because the text is itself a template literal. The lines start at the left
 * edge on purpose: in Markdown, indentation has a meaning. The mark --: aligns the value column to
 * the right.
 */
const ANSWER = `## Power stage
The **buck converter** runs at 2.1 MHz, so \`L1\` can stay. See [the data sheet](https://example.com/) or the board.

1. Move C12.
2. Pour copper on *B.Cu*.

- [x] Rules
- [ ] Routes

> The loop is 4 mm.

| Part | Value | Net |
|---|---|--:|
| C12 | 10 µF | +3V3 |

\`\`\`python
for part in board.parts:  # every part
    print(part.ref, "placed", 12)
\`\`\`
`

export default function Prose() {
  return (
    <Section title="Prose" note="What agents and users write at length.">
      <div className="w-120">
        <Markdown text={ANSWER} />
      </div>
    </Section>
  )
}
