/*
 * Judges saved outputs by the receipts beside them and puts the verdict into words for the user.
 * An output passes three gates in turn: its path must lie in the board's folder, a readable
 * receipt must exist, and that receipt must name the same project, board and file. Only then are
 * the recorded digests compared with the files. The label and the need for review derive from the
 * resulting state alone, with `basis` choosing the wording.
 */
import { OutputRevision } from '@orvenix/model/outputs'
import { AssemblyRelativePath } from '@orvenix/model/paths'
import { receiptPath } from '@orvenix/model/receipts'
import { type Doubt, proofOfOutput } from '@orvenix/model/standing'
import { boardPath, type BoardRef } from '../connection/board-ref.ts'
import { InspectedFiles, parseReceipt } from './inspected-files.ts'
import type { FileReader } from './seen-project.ts'

/** A saved output and the board to which it belongs. */
export interface OutputRevisionTarget {
  /** In the project, with the board's directory. */
  path: string
  board: BoardRef
}

export interface OutputRevisionResult {
  state:
    | 'scope-unverified'
    | 'untracked'
    | 'missing-artifact'
    | 'artifact-changed'
    | 'missing-input'
    | 'input-changed'
    | 'inputs-unchanged'
  /** What the output was made from, once its receipt is known to be its own. */
  basis?: OutputRevision['basis']
}

/** Whether a saved output is still what its receipt says, and so are the files from which it was made. */
export async function inspectOutputRevision(
  client: FileReader,
  { path, board }: OutputRevisionTarget,
): Promise<OutputRevisionResult> {
  const { projectId, directory, selection } = board
  const prefix = boardPath(board, '')
  // The prefix alone isn't enough: "sensor/../a.step" begins with "sensor/" and yet leaves the
  // folder.
  if (!AssemblyRelativePath.safeParse(path).success || !path.startsWith(prefix)) return { state: 'scope-unverified' }
  const files = InspectedFiles.of(client, projectId).in(directory)
  // Receipts name files relative to the board's folder, so from here on the prefix has to be off.
  const artifact = path.slice(prefix.length)
  const receipt = parseReceipt(OutputRevision, await files.text(receiptPath(artifact)))
  if (!receipt) return { state: 'untracked' }
  // For a root board without a selection both sides are undefined and agree. If just one side
  // names a board, the comparison fails.
  const isItsOwn =
    receipt.projectId === projectId &&
    receipt.artifact === artifact &&
    receipt.board?.sourceId === selection?.sourceId &&
    receipt.board?.manifestSha256 === selection?.manifestSha256
  if (!isItsOwn) return { state: 'scope-unverified' }
  // The first doubt decides, even when several files differ. The basis is given from here on
  // because the receipt is now known to belong to this output.
  const [doubt] = await files.doubtsAbout(proofOfOutput(receipt))
  return { state: doubt ? stateOf(doubt, artifact) : 'inputs-unchanged', basis: receipt.basis }
}

/**
 * A missing file can be the output or one of its inputs, and only the path tells which. "damaged"
 * is put down to the output whatever the path.
 */
const stateOf = ({ why, path }: Doubt, artifact: string): OutputRevisionResult['state'] =>
  why === 'damaged'
    ? 'artifact-changed'
    : why !== 'missing'
      ? 'input-changed'
      : path === artifact
        ? 'missing-artifact'
        : 'missing-input'

/** The same of many outputs, by path. */
export async function inspectOutputRevisions(
  client: FileReader,
  targets: readonly OutputRevisionTarget[],
): Promise<Record<string, OutputRevisionResult>> {
  // The inspections run at once, and a single failure rejects them all. Of two targets with the
  // same path, the later one's result stays.
  const results = targets.map(async (target) => [target.path, await inspectOutputRevision(client, target)] as const)
  return Object.fromEntries(await Promise.all(results))
}

const CHANGED = {
  pcb: 'PCB changed since export · Review output',
  schematic: 'Schematic changed since export · Review output',
  'saved-files': 'Packaged files changed · Review ZIP',
}
const UNCHANGED = {
  pcb: 'Recorded PCB input unchanged · Dependencies unverified',
  schematic: 'Recorded schematic inputs unchanged · Dependencies unverified',
  'saved-files': 'Packaged files unchanged · PCB not compared',
}

/**
 * Without a result the label is that of an untracked output. A state without a basis is worded as
 * for a PCB where the basis matters.
 */
export function outputRevisionLabel({ state, basis = 'pcb' }: OutputRevisionResult = { state: 'untracked' }): string {
  switch (state) {
    case 'inputs-unchanged':
      return UNCHANGED[basis]
    case 'input-changed':
      return CHANGED[basis]
    case 'missing-input':
      return 'Recorded input missing · Saved output'
    case 'artifact-changed':
      return 'Output changed · Source unverified'
    case 'missing-artifact':
      return 'Saved output file missing'
    case 'scope-unverified':
      return 'Output ownership unverified'
    case 'untracked':
      return 'Source not checked'
  }
}

/**
 * "untracked" asks for no review since nothing was compared; every other state but
 * "inputs-unchanged" does.
 */
export const outputInputsNeedReview = (result?: OutputRevisionResult): boolean =>
  result !== undefined && result.state !== 'inputs-unchanged' && result.state !== 'untracked'
