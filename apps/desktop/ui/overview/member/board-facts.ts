import type { AssemblyBoardInspection } from '../../../data/inspections/assembly-boards.ts'
import { type PreviewFacts, previewCopy } from '../map/board-notes.ts'

/** What is to be said of the board before all else. */
export function sourceNote({
  owned,
  sourcesFailed,
  ...preview
}: PreviewFacts & { owned: boolean; sourcesFailed: boolean }) {
  if (!owned) return 'Project definition changed. Return to the overview and select this board again.'
  if (sourcesFailed) return 'Could not refresh project ownership. Recheck the overview before inspecting.'
  return previewCopy(preview)
}

/** "24 parts · 50 × 30.5 mm" */
export function boardSize({ partCount, outlineBounds }: AssemblyBoardInspection): string {
  if (!outlineBounds) return `${partCount} parts · outline dimensions unverified`
  const { minX, minY, maxX, maxY } = outlineBounds
  return `${partCount} parts · ${millimetres(maxX - minX)} × ${millimetres(maxY - minY)} mm`
}

/** To a thousandth, without the zeros at its end. */
const millimetres = (value: number): number => Math.round(value * 1000) / 1000
