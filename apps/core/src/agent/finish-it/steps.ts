import { counted } from '@orvenix/common/counted'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { FINISH_IT_MILESTONE_LABELS, type FinishItMilestoneId } from '@orvenix/model/finish-it'
import type { Finding } from '../../board/checks/findings.ts'
import { mustBeMended } from '../../design/saved-checks.ts'
import { type BoardWork, check, type Checked, Declined, inspectParts, listed, route } from '../guide/board-work.ts'

/** What the checks tell of the work on a board. */
export interface Found {
  /** What is left for a person. */
  findings: Finding[]
  /** What a check found before the work that it is to judge. */
  before: Finding[]
  /** Everything that the checks have looked for. */
  rules: string[]
  /** What they have not looked at, in sentences. */
  notes: string[]
  /** What they have looked at. */
  proofs: Checked['proofs']
}

/** How a milestone has ended. */
interface Outcome extends Partial<Found> {
  status: 'done' | 'skipped' | 'failed'
  note: string
  /** Replaces the milestone's own, where that would claim too much. */
  label?: string
}

/** How the guide works each milestone. */
export const STEPS: Record<FinishItMilestoneId, (work: BoardWork, found: Found) => Promise<Outcome>> = {
  async schematic(work) {
    if (!(await work.board.has(SCHEMATIC_PATH))) return { status: 'skipped', note: 'There is no schematic.' }
    const { findings, ...about } = await check(work, 'verify_erc')
    return { ...checked(findings), before: findings, ...about }
  },
  async build(work) {
    const { total } = await inspectParts(work, {})
    if (total === 0) {
      const file = work.board.prefix + PCB_PATH
      throw new Declined(`The board has no parts yet. Open ${file} in KiCad and update it from the schematic first.`)
    }
    const { findings: before } = await check(work, 'verify_drc')
    const missing = before.filter(({ type }) => type === 'missing_footprint').length
    if (missing === 0) return { status: 'done', note: `${total} parts are on the board.`, before }
    const note = `The board lacks ${counted(missing, 'part')} of its schematic. Update it from there in KiCad.`
    return { status: 'failed', note, before }
  },
  async route(work, { before }) {
    // After a part was moved, its old tracks can lie on pads of other nets: the router takes them off.
    const open = before.filter(({ type }) => type === 'unconnected_items' || type === 'shorting_items').length
    if (open === 0) return { status: 'done', note: 'Every connection is routed.' }
    try {
      const { apply } = await route(work)
      const { notes } = await apply()
      const done = `The router has worked on ${counted(open, 'open or shorted connection')}.`
      return { status: 'done', note: [done, ...notes].join(' ') }
    } catch (error) {
      if (!(error instanceof Declined)) throw error
      return { status: 'skipped', note: error.message } // the next check tells what is still open
    }
  },
  async verify(work) {
    const { findings, ...about } = await check(work, 'verify_drc')
    return { ...checked(findings), ...about }
  },
  async review({ turn }, found) {
    const { findings, notes } = found
    if (findings.length > 0) turn.say(`Please look at these:${listed(findings)}\n\n`)
    if (notes.length > 0) turn.say(`${notes.join(' ')}\n\n`)
    const outcome = reviewed(found)
    if (outcome.status === 'done') turn.say(outcome.note)
    return outcome
  },
}

/** Nothing is settled as long as something is left for a person, be it only a warning or what nobody has checked. */
export function reviewed({ findings, notes }: Pick<Found, 'findings' | 'notes'>): Outcome {
  if (findings.length === 0 && notes.length === 0) return { status: 'done', note: 'Every check has passed.' }
  const left = findings.length > 0 ? `${findings.length} left for you` : 'not all was checked'
  const label = `${FINISH_IT_MILESTONE_LABELS.review}: ${left}`
  return { status: findings.some(mustBeMended) ? 'failed' : 'skipped', note: [left, ...notes].join('. '), label }
}

/** A milestone with something to mend has failed, but the next ones are worked on all the same. */
export const checked = (findings: Finding[]): Outcome => ({
  status: findings.some(mustBeMended) ? 'failed' : 'done',
  note: `Findings: ${findings.length}`,
  findings,
})
