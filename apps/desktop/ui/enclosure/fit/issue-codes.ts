/*
 * Maps the code of a fit issue to a control, a step and plain words. One table sorts codes under
 * the controls that mend them, and the route lookup searches it backwards, from code to control,
 * then adds the step and the part to open. Separate tables keyed by the same codes hold titles,
 * button texts and summaries, so a new code has to be entered in each table that should know it.
 * Codes are plain strings throughout: one that no table knows gets no route, and a title made from
 * the code itself. Nothing here keeps state.
 */
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import type { EnclosureStep } from '../design/workflow.ts'

// What the codes of fit issues mean to the designer. The core service may send others, which are shown without a way to them.

/** The controls that mend an issue, by their `data-enclosure-control`, with the codes of these issues. */
export const issueTargets = {
  boards: ['no-board', 'board-geometry'],
  models: ['detailed-missing', 'detailed-open', 'detailed-unavailable', 'detailed-layers'],
  placement: [
    'native-clearance',
    'outside-space',
    'board-collision',
    'detailed-collision',
    'detailed-clearance',
    'shell-surface',
    'shell-clearance',
    'assembly-obstruction',
    'screw-tool-access',
  ],
  dimensions: ['dimensions'],
  'print-area': ['case-size-limit'],
  openings: ['opening-web', 'connector-opening', 'opening-bounds'],
  cables: ['cable-route-blocked', 'cable-endpoint', 'cable-length', 'cable-routing'],
  ports: ['port-wall', 'port-measurements', 'plug-reach', 'plug-collision'],
  obstacles: ['obstacle'],
  mounts: [
    'mount-support',
    'mount-bearing',
    'mount-wall',
    'mount-overlap',
    'mount-none',
    'mount-hole',
    'mount-height',
    'mount-collision',
    'mount-bounds',
    'screw-head-unknown',
    'screw-head-clearance',
    'screw-head-size',
    'screw-shaft',
    'screw-length',
    'screw-engagement',
  ],
  'model-checks': ['assembly-unavailable'],
  'assembly-checks': ['assembly-sampled'],
  allowance: ['fit-allowance'],
  holders: ['holder-tolerance', 'holder-space', 'holder-collision', 'holder-room', 'holder-outline'],
  lid: ['holder-closure'],
  'lid-screws': ['closure-length', 'closure-size'],
  hardware: ['hardware-access'],
} as const satisfies Record<string, readonly string[]>
/**
 * The union stays narrow because `as const satisfies` checks the table without widening its keys.
 * Annotating the table as a `Record<string, …>` instead would turn this type into plain `string`,
 * and misspelt targets would then compile. A new key in the table joins the union by itself.
 */
export type IssueTarget = keyof typeof issueTargets

/** A part of the Case step that opens and closes. */
export type CaseDisclosure = 'case' | 'layout' | 'size'

/**
 * What `enclosureIssueRoute` finds for a code and `navigateIssue` acts on. For 'mount-hole' it is
 * target 'mounts', step 'Start' and disclosure 'case'.
 */
export interface IssueRoute {
  /**
   * Handed on by `navigateIssue` as part of `issueControl`, so it has to equal the
   * `data-enclosure-control` value of the control that is meant.
   */
  target: IssueTarget
  /**
   * Only 'PCB' or 'Start' is ever put here by the lookup. For the target 'placement' it is not the
   * last word, as `navigateIssue` moves on to 'PCB' afterwards.
   */
  step: EnclosureStep
  /**
   * Null when the target has no entry in `DISCLOSURES`; `navigateIssue` then opens nothing and
   * leaves those choices as they were.
   */
  disclosure: CaseDisclosure | null
}

/**
 * Partial on purpose of the type: a target that is left out, such as 'lid' or 'holders', still
 * compiles and simply opens nothing. Since the compiler does not ask for an entry, a new target
 * whose control sits inside a closed part needs one added by hand, or its control stays folded
 * away. The values are not choices themselves; `navigateIssue` translates each into the choice
 * that opens the part.
 */
const DISCLOSURES: Partial<Record<IssueTarget, CaseDisclosure>> = {
  obstacles: 'case',
  mounts: 'case',
  openings: 'case',
  ports: 'layout',
  cables: 'layout',
  'print-area': 'layout',
  dimensions: 'size',
}

/** Where an issue is mended. */
export function enclosureIssueRoute(code: string): IssueRoute | null {
  // `Object.keys` is typed as `string[]`, so the cast brings back the key type. It holds because
  // the table is a literal with no keys beyond those its type lists.
  const targets = Object.keys(issueTargets) as IssueTarget[]
  // The first target that lists the code wins, so a code under two targets would only ever reach
  // the earlier one; the tests insist that each code is listed once. Codes are compared whole:
  // 'mount-hole' is found under 'mounts', while 'mount' alone is not found. The inner cast is
  // needed because `includes` on a literal tuple accepts only that tuple's own codes, not any
  // string.
  const target = targets.find((one) => (issueTargets[one] as readonly string[]).includes(code))
  // Codes that no control mends end here, 'coverage' for one. The caller must handle null;
  // `navigateIssue` falls back to the destination it was given.
  if (!target) return null
  // Everything but boards and models counts as 'Start', including 'placement': 'board-collision'
  // yields 'Start' here, and it is `navigateIssue` that then switches to the 'PCB' step.
  const step = target === 'boards' || target === 'models' ? 'PCB' : 'Start'
  // A target without a disclosure reads as undefined, which `?? null` turns into the null that the
  // type promises. 'detailed-open' thus gives target 'models', step 'PCB' and disclosure null.
  return { target, step, disclosure: DISCLOSURES[target] ?? null }
}

/**
 * The words for one code, together with a coarse destination. The destination has a value 'Space'
 * that the routes here never yield; `navigateIssue` treats it like 'Start'.
 */
export interface IssueGuidance {
  /**
   * Also the heading that `fitProblemTitle` returns, and through it the first half of the labels
   * in the review's list of places.
   */
  title: string
  /** Leads there when the code has no target. */
  destination: 'PCB' | 'Start' | 'Space'
  /** The button that leads to what mends it. */
  action: string
}

/**
 * The `undefined` in the value type makes callers deal with codes that have no entry, since the
 * core service may send any string. Every code in `issueTargets` must have an entry, which a test
 * checks rather than the compiler. Where a route exists, its step decides and not the destination
 * given here: 'mount-hole' says 'PCB', but its route leads to 'Start'.
 */
export const guidance: Readonly<Record<string, IssueGuidance | undefined>> = {
  'no-board': { title: 'Add a board to check fit', destination: 'PCB', action: 'Add a board' },
  'board-geometry': { title: 'Board outline needs review', destination: 'PCB', action: 'Inspect PCB' },
  'detailed-missing': { title: 'Some 3D models are missing', destination: 'PCB', action: 'Inspect PCB models' },
  'detailed-open': { title: 'A model needs repair', destination: 'PCB', action: 'Inspect PCB models' },
  'detailed-unavailable': {
    title: 'Detailed check is incomplete',
    destination: 'PCB',
    action: 'Review model coverage',
  },
  'detailed-layers': { title: 'Flat board layers excluded', destination: 'PCB', action: 'Review board surfaces' },
  'native-clearance': {
    title: 'Detailed model needs more room',
    destination: 'PCB',
    action: 'Rearrange or enlarge the case',
  },
  'outside-space': { title: 'More room is needed', destination: 'Space', action: 'Move board or resize case' },
  'board-collision': { title: 'Boards are too close', destination: 'PCB', action: 'Adjust board positions' },
  'detailed-collision': { title: '3D parts intersect', destination: 'PCB', action: 'Rearrange the boards' },
  'detailed-clearance': { title: '3D parts are too close', destination: 'PCB', action: 'Leave more space' },
  'shell-surface': { title: 'Possible case interference', destination: 'PCB', action: 'Adjust board position' },
  'shell-clearance': { title: 'Too close to the case surface', destination: 'PCB', action: 'Adjust board position' },
  'assembly-obstruction': {
    title: 'A part needs a different assembly path',
    destination: 'PCB',
    action: 'Review board position',
  },
  'screw-tool-access': { title: 'A screw is hard to reach', destination: 'PCB', action: 'Review board position' },
  dimensions: { title: 'Confirm your dimensions', destination: 'Start', action: 'Check dimensions' },
  'case-size-limit': {
    title: 'The whole case is too large for your print area',
    destination: 'Start',
    action: 'Review size limit',
  },
  'opening-web': { title: 'Thin wall beside a port', destination: 'Start', action: 'Review port openings' },
  'connector-opening': { title: 'Check connector access', destination: 'Space', action: 'Review openings' },
  'opening-bounds': { title: 'Opening extends past the wall', destination: 'Space', action: 'Adjust openings' },
  'cable-route-blocked': {
    title: 'A cable needs a clear path',
    destination: 'Start',
    action: 'Review cable space and board positions',
  },
  'cable-endpoint': { title: 'Reconnect the cable endpoints', destination: 'PCB', action: 'Review connections' },
  'cable-length': { title: 'Cable cannot reach', destination: 'PCB', action: 'Adjust layout or cable' },
  'cable-routing': { title: 'Check the cable bend path', destination: 'PCB', action: 'Review cable allowance' },
  'port-wall': { title: 'Port faces the wrong wall', destination: 'PCB', action: 'Review port direction' },
  'port-measurements': { title: 'Confirm the connector and plug', destination: 'PCB', action: 'Set port dimensions' },
  'plug-reach': { title: 'Plug cannot reach through the wall', destination: 'PCB', action: 'Check mating reach' },
  'plug-collision': { title: 'Plug access is obstructed', destination: 'PCB', action: 'Separate ports or obstacles' },
  obstacle: { title: 'Parts are too close', destination: 'Space', action: 'Review obstacles' },
  'mount-support': { title: 'Post does not support the PCB', destination: 'Space', action: 'Align screw posts' },
  'mount-bearing': { title: 'Not enough support around the hole', destination: 'Space', action: 'Widen the post' },
  'mount-wall': { title: 'Screw post wall is too thin', destination: 'Space', action: 'Adjust screw posts' },
  'mount-overlap': { title: 'Screw posts overlap', destination: 'Space', action: 'Review screw posts' },
  'mount-none': { title: 'Choose how to secure the board', destination: 'Space', action: 'Review PCB holes' },
  'mount-hole': { title: 'Mounting hole is missing', destination: 'PCB', action: 'Review PCB holes' },
  'mount-height': { title: 'Mounting post is too tall', destination: 'Space', action: 'Adjust mounting posts' },
  'mount-collision': {
    title: 'Mounting post is too close to a part',
    destination: 'Space',
    action: 'Adjust mounting posts',
  },
  'mount-bounds': { title: 'Mounting post is outside the case', destination: 'Space', action: 'Adjust mounting posts' },
  'screw-head-unknown': { title: 'Add your screw dimensions', destination: 'Space', action: 'Set screw dimensions' },
  'screw-head-clearance': {
    title: 'Screw head needs more room',
    destination: 'Space',
    action: 'Review screw clearance',
  },
  'screw-head-size': {
    title: 'Screw head is smaller than the hole',
    destination: 'Space',
    action: 'Check screw dimensions',
  },
  'screw-shaft': { title: 'Screw is wider than the PCB hole', destination: 'Space', action: 'Check screw dimensions' },
  'screw-length': {
    title: 'Screw length does not fit the post',
    destination: 'Space',
    action: 'Adjust screw or post height',
  },
  'screw-engagement': {
    title: 'Screw cannot grip the post',
    destination: 'Space',
    action: 'Check the post hole and screw size',
  },
  'assembly-unavailable': {
    title: 'Assembly check is incomplete',
    destination: 'Start',
    action: 'Review model checks',
  },
  'assembly-sampled': {
    title: 'Straight-down assembly sampled',
    destination: 'Start',
    action: 'Review assembly checks',
  },
  'fit-allowance': { title: 'Room for small sizing differences', destination: 'Start', action: 'Review fit allowance' },
  'holder-tolerance': {
    title: 'Choose holders with fit allowance',
    destination: 'Start',
    action: 'Choose edge holders',
  },
  'holder-space': {
    title: 'The board needs a different restraint',
    destination: 'Start',
    action: 'Review board holders',
  },
  'holder-collision': { title: 'A holder touches a component', destination: 'Start', action: 'Review board holders' },
  'holder-room': { title: 'The holder needs more room', destination: 'Start', action: 'Review board holders' },
  'holder-outline': {
    title: 'This board needs custom retention',
    destination: 'Start',
    action: 'Review board holders',
  },
  'holder-closure': {
    title: 'Secure the holder with a screwed lid',
    destination: 'Start',
    action: 'Choose lid screws',
  },
  'closure-length': { title: 'Lid screw length needs changing', destination: 'Start', action: 'Review lid screws' },
  'closure-size': { title: 'Lid screw dimensions do not fit', destination: 'Start', action: 'Review lid screws' },
  'hardware-access': { title: 'Hardware blocks a port', destination: 'Start', action: 'Review lid and holders' },
}

/** What an issue is called. */
export function fitProblemTitle({ code }: Pick<EnclosureFitIssue, 'code'>): string {
  // Both separators become spaces, so 'screw_head-Odd' turns into 'screw head Odd'. The `g` flag
  // has to stay, because `replaceAll` throws a TypeError on a regular expression without it.
  const words = code.replaceAll(/[-_]/g, ' ')
  // A written title comes first, then the words of the code. Only the first letter is raised and
  // the rest keeps its case, giving 'Screw head Odd'. An empty code leaves no words, so the fixed
  // phrase keeps the title from being blank.
  return guidance[code]?.title ?? (words ? words.charAt(0).toUpperCase() + words.slice(1) : 'Fit needs review')
}

/** In plain words, in place of those of the core service. */
export const enclosureIssueSummary: Readonly<Record<string, string | undefined>> = {
  'mount-none': 'This board needs screws or a holder to stay in place.',
  'board-geometry': 'The board has an unusual or incomplete outline. Its size is estimated as a rectangle.',
  'screw-tool-access': 'A part may get in the way of the screwdriver.',
  'screw-head-unknown': 'Add the size of the screws you plan to use.',
  'screw-engagement': 'The hole in the support is too wide for this screw to hold the board.',
  'port-measurements': 'The port or plug size is estimated. Check its real size before printing.',
  'detailed-missing': 'Some parts have no 3D shape, so the app could not check whether they fit.',
  'detailed-open': 'Some 3D shapes are incomplete, so the fit check could not use them.',
  'detailed-layers': 'Flat board artwork was skipped. Solder and surface contact still need checking.',
  'assembly-sampled':
    'No obstruction was found at the tested positions. This does not prove the part can be installed or removed.',
}

/** Codes of issues that lie nowhere in particular. */
export const unlocated: ReadonlySet<string> = new Set([
  'verification-pending',
  'coverage',
  'import-coverage',
  'shell-coverage',
  'detailed-coverage',
  'detailed-layers',
  'assembly-sampled',
])
