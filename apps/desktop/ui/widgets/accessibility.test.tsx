/*
 * Mounts the kit's components in a browser page and expects the list of serious accessibility
 * problems to be empty. One test draws a large gallery and repeats the check for each theme id;
 * the other opens a dialog with a context menu inside it. In the gallery test the order counts:
 * the theme goes on the root element, the viewport is set, the gallery is rendered, and the check
 * waits until highlighted code has appeared. A variant or state that neither tree contains is not
 * covered here.
 */
import { THEME_IDS } from '@orvenix/common/themes'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../tests/accessibility.ts'
import { projectWith } from '../../../../tests/page-project.tsx'
import { applyThemeIdTo } from '../state/theme.ts'
import { Button, IconButton } from '../kit/button.tsx'
import { CanvasToolButton } from '../kit/canvas-tool-button.tsx'
import { ContextMenu, MenuItem } from '../kit/context-menu.tsx'
import { Dialog } from '../kit/dialog.tsx'
import { DisclosureSummary } from '../kit/disclosure-summary.tsx'
import { EmptyState } from '../kit/empty-state.tsx'
import { ErrorNotice } from './error-notice.tsx'
import { FeedbackNotice } from '../kit/feedback-notice.tsx'
import { Input, Select, Textarea } from '../kit/field.tsx'
import { Icon } from '../kit/icon.tsx'
import { LoadError } from '../kit/load-error.tsx'
import { Markdown } from './markdown.tsx'
import { Badge, Kbd, Spinner } from '../kit/marks.tsx'
import { CircuitLogo, TallvineLogo } from '../kit/pictures.tsx'
import { Tabs } from '../kit/tabs.tsx'
import { BoardViewTabs } from './board-view-tabs.tsx'
import { WorkspaceMenu } from '../kit/workspace-menu.tsx'

/**
 * Gives the Markdown component one of many kinds of content: heading, bold and italic text, inline
 * code, link, numbered list, ticked and open tasks, quote, table with a right-aligned column, and
 * a code block. The Python fence must stay, because the theme test waits for an element of the
 * class shiki and would time out if no code were highlighted. Backticks are escaped since the text
 * is itself a template literal.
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

/**
 * Shows components side by side in states that differ in colour or semantics: enabled and
 * disabled, active and inactive, each tone of badge that is listed, and both kinds of tabs with
 * one chosen. Fields without a visible label carry an aria-label, which a new one here needs too,
 * or the check has a control without a name to report. Handlers are empty because nothing is
 * clicked. The inputs stay empty so that their placeholders are on show and their contrast counts
 * as well.
 */
function Gallery() {
  return (
    <main className="flex w-[1100px] flex-col gap-4 p-6">
      <h1 className="flex items-center gap-2 text-xl">
        <TallvineLogo /> Kit <CircuitLogo width={40} height={40} />
      </h1>
      <div className="flex flex-wrap items-center gap-3">
        {(['primary', 'secondary', 'ghost', 'danger'] as const).map((variant) => (
          <Button key={variant} variant={variant}>
            <Icon name="refresh" width={16} height={16} /> Save {variant}
          </Button>
        ))}
        <Button size="sm" disabled>
          Off
        </Button>
        <IconButton title="Close">
          <Icon name="close" />
        </IconButton>
        <div className="zq-float zq-toolbar">
          <CanvasToolButton icon="cursor" label="Select" active />
          <CanvasToolButton icon="hand" label="Pan" active={false} />
          <CanvasToolButton icon="undo" label="Undo" disabled />
        </div>
        <Badge>Draft</Badge>
        <Badge tone="accent">Shared</Badge>
        <Badge tone="success">Passed</Badge>
        <Badge tone="warning">Needs review</Badge>
        <Badge tone="danger">Error</Badge>
        <Kbd>Ctrl</Kbd>
        <Spinner />
      </div>
      <div className="flex items-start gap-3">
        <Input aria-label="Name" placeholder="Untitled project" />
        <Select aria-label="Layer">
          <option>Top copper</option>
        </Select>
        <Textarea aria-label="Wishes" placeholder="Tell me what you prefer…" rows={2} />
        <input type="checkbox" defaultChecked aria-label="Silk" />
        <input type="radio" defaultChecked aria-label="USB-C" />
        <input type="range" aria-label="Lid" />
        <progress aria-label="Rendering" value={0.4} />
      </div>
      <div className="flex items-center gap-6">
        <Tabs
          tabs={[
            { id: 'a', label: 'Library' },
            { id: 'b', label: 'Models' },
          ]}
          value="a"
          onChange={() => {}}
        />
        <BoardViewTabs value="3d" onChange={() => {}} />
        <Tabs
          variant="underline"
          tabs={[
            { id: 'c', label: 'Schematic' },
            { id: 'd', label: 'Notes' },
          ]}
          value="d"
          onChange={() => {}}
        />
        <WorkspaceMenu label="Board" ariaLabel="Board menu">
          <button aria-current>Overview</button>
          <button>Status</button>
        </WorkspaceMenu>
      </div>
      <div className="grid grid-cols-2 items-start gap-3">
        <FeedbackNotice title="Sources are being checked">Labels follow when the check ends.</FeedbackNotice>
        <FeedbackNotice tone="success" title="Layout saved" onDismiss={() => {}}>
          placement/usb-timer.json
        </FeedbackNotice>
        <FeedbackNotice tone="warning" title="Removal check unavailable" actions={<Button size="sm">Retry</Button>} />
        <FeedbackNotice tone="progress" title="Rendering board image">
          38 s
        </FeedbackNotice>
        <FeedbackNotice tone="error" title="Output action did not finish" />
        <ErrorNotice error="Not logged in · Please run /login" agentId="claude" onDismiss={() => {}} />
      </div>
      <details open>
        <DisclosureSummary icon="warning" label="Export notes" badge={2} warning />
        <p className="p-3">KiCad found no 3D model for BZ1.</p>
      </details>
      <div className="grid grid-cols-3 gap-3">
        <div className="zq-card">
          <EmptyState icon="pcb" title="Your board preview will appear here">
            Save a PCB to see its 2D, 3D and layer views.
          </EmptyState>
        </div>
        <div className="zq-card">
          <LoadError title="Could not load outputs" onRetry={() => {}} />
        </div>
        <div className="zq-card p-4">
          <Markdown text={ANSWER} />
        </div>
      </div>
    </main>
  )
}

// Each theme id becomes a test of its own, with the id put in place of %s in the title, so a
// failure names its theme and the other themes still run.
test.each(THEME_IDS)('the kit can be read and operated by everybody: %s', async (theme) => {
  // The theme is set on the document's root, outside the tree that render mounts, so it is in
  // place before the first component is drawn.
  applyThemeIdTo(theme, document.documentElement)
  // The gallery is 1100 px wide, so a width of 1150 px shows it whole with 50 px to spare.
  await page.viewport(1150, 1400)
  await render(<Gallery />, projectWith({}))
  // Highlighting may finish after render has resolved. Polling holds the check back until the
  // coloured code is in the page; without it the contrast of the code's colours could go
  // unchecked.
  await expect.poll(() => document.querySelector('.shiki')).not.toBeNull()
  // Comparing with an empty list, not just its length, makes a failure print the problems that
  // were found.
  expect(await seriousProblems()).toEqual([])
})

// Dialog and menu are open from the start, so roles and names can be checked without a click. The
// dialog is given its title, the field takes its name from the label around it, and the menu items
// from their text.
test('dialogs and menus have names and roles', async () => {
  await page.viewport(1150, 900)
  await render(
    <Dialog open onClose={() => {}} title="Create PCB copy">
      <label>
        File name <Input />
      </label>
      <ContextMenu x={10} y={10} onClose={() => {}}>
        <MenuItem>Pin chat</MenuItem>
        <MenuItem danger>Delete chat…</MenuItem>
      </ContextMenu>
    </Dialog>,
  )
  expect(await seriousProblems()).toEqual([])
})
