/*
 * Drives the case settings in a real browser and checks the design that results, not just what is
 * on screen. The first test uses a designer with a running core and walks through one long
 * session, so each step builds on the mounts and openings the earlier ones left behind. The second
 * needs no core: it keeps a design in React state and looks at the last one the hardware panel
 * handed out.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { useState } from 'react'
import { expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { timerDesigner } from '../../../../../tests/enclosure-designer.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { makePreview } from '../design/case-actions.ts'
import { defaultEnclosureDesign } from '../geometry/default-design.ts'
import { CaseStep } from './case-step.tsx'
import { EnclosureHardwarePanel } from './hardware-panel.tsx'

const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = (name: string) => page.getByLabelText(name, { exact: true })

/**
 * Enter confirms the number after it is filled in. The opening name is filled without this helper.
 */
async function type(name: string, value: string) {
  await field(name).fill(value)
  await userEvent.keyboard('{Enter}')
}

test('openings and posts follow their board until they are moved, and find back to it', async ({ core }) => {
  const designer = await timerDesigner(core)
  const { design, state } = designer
  // The steps below need what this run leaves in the design: one opening and two posts.
  await designer.run('Making the case…', () => makePreview(designer, 'compact', true))
  designer.set({ caseDetails: true })
  await render(<CaseStep designer={designer} onChooseCase={() => {}} />)

  await page.getByText('Connector openings · 1').click()
  // Read through a function because edits replace the design; a stored opening would go on showing
  // the old values.
  const opening = () => design().openings[0]!
  const { offset } = opening()
  await field('Opening name').fill('USB')
  expect(opening()).toMatchObject({ name: 'USB', followBoard: true })
  // Moving an opening by hand ends its link to the board, while renaming it just before did not.
  await type('USB offset', String(offset - 3))
  expect(opening()).toMatchObject({ offset: offset - 3, followBoard: false })
  await button('Match opening to port').click()
  // Matching has to wait for the core, hence the poll. The notice is set after the design is
  // edited, so once it shows, the opening can be checked directly.
  await expect.poll(() => state().notice).toContain('Opening matched to its port.')
  expect(opening()).toMatchObject({ name: 'USB', offset, followBoard: true })

  await page.getByText('PCB holes & screw posts · 2 posts').click()
  // Kept for comparison: this mount is removed and added again from its hole. New posts go to the
  // end, so it comes back at index 1, behind the former second mount.
  const [post] = design().mounts
  await page.getByText('Mount 1 ·').click()
  await button('Remove mount').click()
  await button('Add post').click()
  expect(design().mounts[1]).toEqual(post)
  await button('Add mounting point').click()
  const { x, y } = design().mounts[0]!
  // Replaces the mount just added at index 2 with one that lies 0.03 beside the first. Aligning
  // should pull it onto the same hole and link it, yet leave its own diameter of 2 alone.
  designer.edit({ ...design(), mounts: design().mounts.with(2, { x: x + 0.03, y, diameter: 2, outer: 5, height: 3 }) })
  await button('Link & align posts to PCB holes').click()
  expect(design().mounts[2]).toMatchObject({ x, y, holeId: design().mounts[0]!.holeId, diameter: 2 })

  await page.getByText('Size & thickness').click()
  await page.getByText('Thickness & origin').click()
  await type('Floor thickness', '2.5')
  // A thicker floor takes its extra height from the posts. Index 0 now holds the former second
  // mount, so the comparison also relies on both posts having started at the same height.
  expect(design().mounts[0]!.height).toBeCloseTo(post!.height - 0.5)
  expect(await seriousProblems()).toEqual([])

  await field('Case type').selectOptions('Existing case')
  await field('Enclosure file').selectOptions('Choose STL or STEP…')
  await field('I checked these measurements against my case').click()
  expect(design().confirmed).toBe(true)
  await type('Inside width', '70')
  // A confirmation holds only for the measurements it was given for, so changing one withdraws it.
  expect(design().confirmed).toBe(false)
  designer.close()
})

interface HardwareProps {
  of: Partial<EnclosureDesign>
  onChange: (design: EnclosureDesign) => void
}

/**
 * The panel keeps no design of its own and needs an owner that feeds each change back. This one
 * does so and also passes the change to the test.
 */
function Hardware({ of, onChange }: HardwareProps) {
  const [design, setDesign] = useState<EnclosureDesign>({ ...defaultEnclosureDesign(null), ...of })
  const change = (next: EnclosureDesign) => {
    setDesign(next)
    onChange(next)
  }
  return <EnclosureHardwarePanel design={design} onChange={change} />
}

test('a lid keeps the dimensions of its screws, and a board its last holder', async () => {
  // Two boards are needed to show that changing the holder of one leaves the other's alone.
  const boards = ['a', 'b'].map((name) => ({ path: `${name}.kicad_pcb`, x: 0, y: 0, z: 5, rotation: 0 }))
  let latest: Partial<EnclosureDesign> = {}
  await render(<Hardware of={{ boards, fitAllowance: 0.3 }} onChange={(design) => (latest = design)} />)
  await page.getByText('Lid, holders & detailed fit').click()
  await field('Check straight-down assembly').click()
  // The assembly check brings the detailed fit with it, and switching off the detailed fit takes
  // the assembly check away again.
  expect(latest).toMatchObject({ detailedFit: true, assemblyCheck: true })
  await field('Check actual 3D models').click()
  expect(latest).toMatchObject({ detailedFit: false, assemblyCheck: false })
  // The starting allowance of 0.3 is not among the three standard choices, so it must turn up as a
  // fourth.
  await expect.element(field('Assumed error per surface')).toHaveTextContent('±0.10 mm±0.15 mm±0.20 mm±0.30 mm')

  await field('Lid fastening').selectOptions('Four lid screws')
  await page.getByText('Screw dimensions').click()
  await type('Screw length', '12')
  await field('Lid fastening').selectOptions('Lift-off lid')
  // Changing the fastening keeps the typed length of 12, and the untouched lug diameter still has
  // its starting value of 8.
  expect(latest.closure).toMatchObject({ kind: 'lift-off', screwLength: 12, bossDiameter: 8 })

  await field('a.kicad_pcb board retention').selectOptions('edge-clamps')
  await field('b.kicad_pcb board retention').selectOptions('edge-clamps')
  await field('a.kicad_pcb board retention').selectOptions('corner-clamps')
  await field('b.kicad_pcb board retention').selectOptions('posts')
  // Board a has one entry although it was set twice, and board b has none, because posts are
  // stored as the absence of a holder.
  expect(latest.holders).toEqual([{ boardPath: 'a.kicad_pcb', kind: 'corner-clamps' }])
})
