import { counted } from '@orvenix/common/counted'
import type { BoardModelState } from '../../../data/inspections/board-revisions.ts'

const MISSING_MODEL = /^Could not add 3D model for ([A-Za-z][A-Za-z0-9_/-]*)\.$/

/** The parts that the maker of a board's model had no body for, by what it said. */
export function missingModelReferences(warnings: readonly string[]): string[] {
  return [...new Set(warnings.flatMap((warning) => MISSING_MODEL.exec(warning.trim())?.[1] ?? []))]
}

export const missingModelsText = (count: number): string => `${counted(count, 'model')} missing`

const STATES: Record<BoardModelState, { label: string; warning?: true }> = {
  'source-unchanged': { label: 'PCB unchanged since model export' },
  'source-changed': { label: 'PCB changed · Review or update this model', warning: true },
  'artifact-changed': { label: 'Model file changed · Source unverified', warning: true },
  'missing-source': { label: 'Model’s PCB source is missing', warning: true },
  'missing-artifact': { label: 'Saved model is missing', warning: true },
  untracked: { label: 'Saved model · Source unverified' },
}

interface ModelFacts {
  /** A new model is being made. */
  updating: boolean
  /** Undefined until it has been looked at. */
  state: BoardModelState | undefined
  isFetching: boolean
  hasFailed: boolean
  /** How many parts have no body in the model. */
  missing: number
}

/** How far a saved model can be trusted, in a word and in full. */
export function boardModelStatus({ updating, state, isFetching, hasFailed, missing }: ModelFacts) {
  const label = updating
    ? 'Updating 3D model…'
    : hasFailed && !isFetching
      ? 'Model source could not be checked'
      : isFetching || !state
        ? 'Checking model source…'
        : STATES[state].label
  const lacksModels = !updating && state === 'source-unchanged' && missing > 0
  return {
    label,
    summary: lacksModels ? `3D model · ${missingModelsText(missing)}` : label,
    isWarning: missing > 0 || (state !== undefined && STATES[state].warning === true),
  }
}
