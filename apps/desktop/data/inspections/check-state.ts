import { DRC_REPORT_PATH, PCB_PATH } from '@orvenix/model/project-files'
import type { CheckStanding } from '@orvenix/model/standing'

/**
 * How a board's design-rule report stands to the board. "checked-otherwise": its PCB is the one that was checked, but the rules or
 * the schematic are others now. "untracked": nobody can tell what was checked.
 */
export type PcbCheckState =
  | 'missing-report'
  | 'untracked'
  | 'missing-source'
  | 'source-changed'
  | 'checked-otherwise'
  | 'source-unchanged'

export function pcbCheckState({ doubts }: Pick<CheckStanding, 'doubts'>): PcbCheckState {
  const doubtAbout = (path: string) => doubts.find((doubt) => doubt.path === path)?.why
  const report = doubtAbout(DRC_REPORT_PATH)
  if (report) return report === 'missing' ? 'missing-report' : 'untracked'
  const pcb = doubtAbout(PCB_PATH)
  if (pcb) return pcb === 'missing' ? 'missing-source' : 'source-changed'
  return doubts.length > 0 ? 'checked-otherwise' : 'source-unchanged'
}

/** Whether places in the report are those of the board as it is. */
export const hasCheckedPcb = (state: string | undefined): boolean =>
  state === 'source-unchanged' || state === 'checked-otherwise'

/** The same of a member board. Reports of others aren't its own, nor are those that nobody can tell of. */
export type MemberCheckState =
  | 'missing-report'
  | 'scope-unverified'
  | 'source-changed'
  | 'checked-otherwise'
  | 'source-unchanged'

export function memberCheckState(standing: Pick<CheckStanding, 'doubts'>): MemberCheckState {
  const state = pcbCheckState(standing)
  if (state === 'missing-source') return 'source-changed'
  return state === 'untracked' ? 'scope-unverified' : state
}
