/*
 * Checks the pure function that decides what lies on the canvas and which form the assistant
 * takes. The inputs are built from one complete project by changing a few fields at a time, so
 * each row of a table names just what sets it apart. Surface and assistant are tested together
 * because both follow from the same intermediate decisions; the chosen sketch and the place of the
 * navigation have tests of their own.
 */
import { describe, expect, test } from 'vitest'
import { type CanvasInput, type CanvasState, canvasState } from './canvas-state.ts'

/**
 * The base of the other inputs: one designed board, open on its PCB tab, with no chat and no page
 * above it.
 */
const board: CanvasInput = {
  projectId: 'amp',
  threadId: null,
  area: 'boards',
  tab: 'pcb',
  boardOpen: true,
  page: null,
  isDraft: false,
  draftView: 'sketch',
  files: [{ path: 'board.kicad_pcb' }],
  boards: 'single',
  attached: [],
}
const sketches = [{ path: 'sketches/1.png' }, { path: 'sketches/2.png' }]
/**
 * Files and boards are null because there is no project to load them for. With a project id the
 * same nulls mean loading, which shows the board and no start screen.
 */
const home: CanvasInput = { ...board, projectId: null, files: null, boards: null }
/**
 * An empty list is a loaded project without files. It counts as undesigned, and so as fresh on the
 * PCB tab.
 */
const empty: CanvasInput = { ...board, files: [] }
const sketched: CanvasInput = { ...board, files: sketches }
/**
 * Though the draft view is "sketch", an idea without sketches falls back to its conversation.
 */
const idea: CanvasInput = { ...empty, isDraft: true }
const sketchedIdea: CanvasInput = { ...idea, files: sketches }
const assembly: CanvasInput = { ...board, boards: 'assembly' }
const thread = { threadId: 't1' }

// Two rows traced: a sketch without a chat is fresh and has a reference, which gives "sketch" with
// "reference". With thread t1 it is no longer fresh, nothing asks for the conversation alone, and
// the assistant docks.
test.each<[string, CanvasInput, CanvasState['surface'], CanvasState['assistant']]>([
  ['nothing is open', home, 'empty', 'start'],
  ['a chat without a project', { ...home, ...thread }, 'empty', 'conversation'],
  ['a new project', empty, 'empty', 'start'],
  [
    'a project that works on none of its boards yet',
    { ...board, files: [{ path: 'v2/a.kicad_pcb' }] },
    'overview',
    'dock',
  ],
  ['a new project in another area', { ...empty, area: 'files', tab: 'notes' }, 'board', 'dock'],
  ['a new project with a chat', { ...empty, ...thread }, 'board', 'dock'],
  ['a new project with a sketch', sketched, 'sketch', 'reference'],
  ['the same with a chat', { ...sketched, ...thread }, 'sketch', 'dock'],
  ['the same in the overview', { ...sketched, area: 'overview' }, 'sketch', 'dock'],
  ['a new idea', idea, 'empty', 'start'],
  ['an idea with a chat', { ...idea, ...thread }, 'empty', 'conversation'],
  ['an idea with a sketch', sketchedIdea, 'sketch', 'dock'],
  ['the same, showing its chat', { ...sketchedIdea, draftView: 'conversation' }, 'empty', 'conversation'],
  ['a board', board, 'board', 'dock'],
  ['a project that is loading', { ...board, files: null, boards: null }, 'board', 'dock'],
  ['a board behind its chat', { ...board, boardOpen: false }, 'empty', 'conversation'],
  ['the history', { ...board, area: 'history' }, 'history', 'dock'],
  ['the boards of an assembly', assembly, 'overview', 'dock'],
  ['the placement of one of them', { ...assembly, tab: 'placement' }, 'board', 'dock'],
  ['the outputs of an assembly', { ...assembly, area: 'outputs', tab: '3d' }, 'board', 'dock'],
  ['unreadable boards', { ...board, boards: 'failed' }, 'boardsFailed', 'dock'],
  ['the status of unreadable boards', { ...board, boards: 'failed', area: 'status' }, 'status', 'dock'],
  ['the files of unreadable boards', { ...board, boards: 'failed', area: 'files', tab: 'files' }, 'board', 'dock'],
  ['a page over a board', { ...board, page: 'orderFlow' }, 'orderFlow', 'dock'],
  ['a page over a chat', { ...board, boardOpen: false, page: 'inventory' }, 'inventory', 'dock'],
  ['a page over home', { ...home, page: 'openSource' }, 'openSource', 'dock'],
])('%s', (_case, input, surface, assistant) => expect(canvasState(input)).toMatchObject({ surface, assistant }))

test('an attached sketch stands in for the newest one', () => {
  // Attachments are oldest first, so the search runs from the end: notes.png is no sketch of the
  // project and is passed over, and sketches/1.png wins over the earlier 2.png. With nothing
  // attached, the newest saved sketch, 2.png, is taken.
  const attached = ['sketches/2.png', 'sketches/1.png', 'notes.png']
  expect(canvasState(sketched)).toMatchObject({ sketchReference: 'sketches/2.png', attachedSketch: null })
  expect(canvasState({ ...sketched, attached }).sketchReference).toBe('sketches/1.png')
})

describe('the ways to the other areas', () => {
  // The navigation is inline only on the board surface. A page or a conversation chosen over the
  // board removes it, but an idea keeps it floating even above its conversation.
  test.each<[string, CanvasInput, CanvasState['navigation']]>([
    ['nothing is open', home, null],
    ['a new project', empty, 'floating'],
    ['a board', board, 'inline'],
    ['another area', { ...board, area: 'history' }, 'floating'],
    ['a page over the project', { ...board, page: 'inventory' }, null],
    ['the conversation that the user has chosen', { ...board, boardOpen: false }, null],
    ['the conversation of an idea', { ...idea, ...thread }, 'floating'],
  ])('%s', (_case, input, navigation) => expect(canvasState(input).navigation).toBe(navigation))
})
