/*
 * Checks what the assistant is told about the screen, with the real store behind it. Each test
 * starts from a reset store with one active project, puts surfaces, findings or drafts into it,
 * and then reads either a captured context or the store itself.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { beforeEach, expect, test } from 'vitest'
import { askAboutSurface, captureAssistantContext } from './assistant.ts'
import { type AssistantSurface, useUiStore } from './ui-store.ts'

/**
 * The project must be the active one and the mode "single", or the root finding below would be
 * left out of the capture.
 */
const single: ProjectBoardSources = {
  projectId: 'amp',
  mode: 'single',
  assembly: null,
  manifestSha256: null,
  sources: [],
  observedAt: '2026-05-04T12:30:00Z',
  editing: 'single-board-only',
}

const surface = (label: string, changes: Partial<AssistantSurface> = {}): AssistantSurface => ({
  projectId: 'amp',
  label,
  priority: 5,
  details: '{}',
  ...changes,
})

beforeEach(() => {
  // `true` replaces the whole state instead of merging, so nothing that a test has added stays for
  // the next one.
  useUiStore.setState(useUiStore.getInitialState(), true)
  useUiStore.getState().setActiveProject('amp')
})

/**
 * Parsing the details also proves that they are still valid JSON after everything has been cut to
 * length.
 */
const capture = (checking = false, attached?: Parameters<typeof captureAssistantContext>[3]) => {
  const context = captureAssistantContext(useUiStore.getState(), single, checking, attached)
  return { ...context, details: JSON.parse(context.details) }
}

test('the agent hears of the most important surface on the page that shows', () => {
  const { setAssistantSurface, setInventoryOpen, setSettingsOpen } = useUiStore.getState()
  setAssistantSurface('a', surface('Map'))
  setAssistantSurface('b', surface('Notes', { priority: 20 }))
  setAssistantSurface('c', surface('Routing', { priority: 20 }))
  setAssistantSurface('d', surface('Other project', { projectId: 'radio', priority: 50 }))
  setAssistantSurface('e', surface('Stock', { scope: 'inventory', priority: 50 }))
  // Notes and Routing share priority 20, so the first one registered wins. The two surfaces with
  // priority 50 lose because one belongs to another project and the other to the inventory.
  expect(capture()).toMatchObject({ label: 'Notes', details: { page: 'Boards / 2D', sourceCheck: 'single' } })
  setInventoryOpen(true)
  expect(capture()).toMatchObject({ label: 'Stock', details: { page: 'Parts inventory' } })
  // The inventory is still open here: settings come before it, and as no surface speaks for them,
  // the label is the name of the page.
  setSettingsOpen(true)
  expect(capture()).toMatchObject({ label: 'Settings / General', details: { page: 'Settings / General' } })
})

test('a finding goes along only while its board is on show', () => {
  useUiStore.getState().openRootFinding({
    endpoint: 'http://localhost:1',
    projectId: 'amp',
    sourceSha256: 'b'.repeat(64),
    reportFingerprint: '{}',
    point: { x: 1, y: 2 },
    description: 'Clearance '.repeat(200),
    itemDescription: 'Track',
  })
  // The description had 10 × 200 = 2000 characters before the capture.
  const { finding } = capture().details
  expect(finding).toMatchObject({ item: 'Track', pointMm: { x: 1, y: 2 } })
  expect(finding.description).toHaveLength(1000)
  useUiStore.getState().setBoardTab('schematic')
  // toEqual also proves that the finding is gone, not merely empty.
  expect(capture(true).details).toEqual({ page: 'Boards / Schematic', sourceCheck: 'pending or unavailable' })
})

test('a message never carries more context than agents take in', () => {
  const attached = Array.from({ length: 25 }, (_, index) => ({
    projectId: 'amp',
    sourceKey: String(index),
    label: 'Check',
    instruction: 'x'.repeat(9000),
  }))
  const { explicitlyAttachedContext, attachedContextCount } = capture(false, attached).details
  // 20 of the 25 are sent, and each gets 6000 / 20 = 300 characters.
  expect([explicitlyAttachedContext.length, attachedContextCount]).toEqual([20, 25])
  expect(explicitlyAttachedContext[0].details).toHaveLength(300)

  // Each quote takes two characters once encoded, so the surface alone needs 12,000. With 20 × 300
  // from the attached contexts that passes the limit of 16,000.
  useUiStore.getState().setAssistantSurface('a', surface('Long', { details: '"'.repeat(6000) }))
  const cut = capture(false, attached).details
  expect(cut).toMatchObject({ page: 'Boards / 2D', truncated: true })
  expect(cut.summary).toHaveLength(6000)
})

test('asking about a screen drafts the question once, with what the screen shows', () => {
  const screen = surface('Checks', { details: '{"errors":2}' })
  useUiStore.getState().setDraft('__new__:amp', ' Route the board. ')
  askAboutSurface(screen, 'What is wrong here?')
  askAboutSurface(screen, 'What is wrong here?')
  askAboutSurface({ ...screen, projectId: 'radio' }, 'And there?')
  // The question for the other project leaves no trace: the composer was focused twice, not three
  // times.
  expect(useUiStore.getState()).toMatchObject({
    drafts: { '__new__:amp': 'Route the board.\n\nWhat is wrong here?' },
    draftBoardContexts: { '__new__:amp': [{ label: 'Checks', instruction: '{"errors":2}' }] },
    assistantOpen: true,
    composerFocusNonce: 2,
  })
})
