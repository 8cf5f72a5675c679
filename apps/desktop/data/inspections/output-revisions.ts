import { isPortablePath } from '@orvenix/common/project-paths'
import { mapWithLimit } from '@orvenix/common/tasks'
import { OutputRevision } from '@orvenix/model/outputs'
import { AssemblyRelativePath } from '@orvenix/model/paths'
import { receiptPath } from '@orvenix/model/receipts'
import { boardPath, type BoardRef } from '../connection/board-ref.ts'
import type { CoreClient } from '../connection/client.ts'
import { existing } from '../connection/http-error.ts'
import { boardPrefix, InspectedFiles, parseReceipt } from './inspected-files.ts'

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
export function inspectOutputRevision(
  client: Pick<CoreClient, 'readFileBlob'>,
  target: OutputRevisionTarget,
): Promise<OutputRevisionResult> {
  const files = new InspectedFiles(client, target.board.projectId)
  return judge(target, {
    receipt: (path) => files.text(receiptPath(path)),
    digest: (path) => files.digest(path),
  })
}

/**
 * The same of many outputs, by path. The core service knows the digests of files that haven't changed, so that one question
 * will do; an older one is asked file by file.
 */
export async function inspectOutputRevisions(
  client: Pick<CoreClient, 'readFileBlob' | 'outputReceipts'>,
  projectId: string,
  targets: readonly OutputRevisionTarget[],
): Promise<Record<string, OutputRevisionResult>> {
  const paths = targets.flatMap(({ path }) => (isPortablePath(path) ? path : []))
  const known = paths.length > 0 ? await existing(client.outputReceipts(projectId, paths)) : null
  const results = await mapWithLimit(targets, AT_ONCE, (target) =>
    known
      ? judge(target, {
          receipt: (path) => known.receipts[path] ?? null,
          digest: (path) => known.digests[path] ?? null,
        })
      : inspectOutputRevision(client, target),
  )
  return Object.fromEntries(targets.map(({ path }, index) => [path, results[index]!]))
}

const AT_ONCE = 6

/** Tells of files by their paths in the project; null of those that aren't there. */
interface Files {
  receipt: (output: string) => Promise<string | null> | string | null
  digest: (path: string) => Promise<string | null> | string | null
}

async function judge({ path, board }: OutputRevisionTarget, files: Files): Promise<OutputRevisionResult> {
  const { projectId, directory, selection } = board
  const prefix = boardPrefix(directory)
  if (!AssemblyRelativePath.safeParse(path).success || !path.startsWith(prefix)) return { state: 'scope-unverified' }
  const artifact = path.slice(prefix.length)
  const receipt = parseReceipt(OutputRevision, await files.receipt(path))
  if (!receipt) return { state: 'untracked' }
  const isItsOwn =
    receipt.projectId === projectId &&
    receipt.artifact === artifact &&
    receipt.board?.sourceId === selection?.sourceId &&
    receipt.board?.manifestSha256 === selection?.manifestSha256
  if (!isItsOwn) return { state: 'scope-unverified' }

  const { basis, inputs, artifactSha256 } = receipt
  const output = await files.digest(path)
  if (output === null) return { state: 'missing-artifact', basis }
  if (output !== artifactSha256) return { state: 'artifact-changed', basis }
  for (const input of inputs) {
    const digest = await files.digest(boardPath(board, input.path))
    if (digest === null) return { state: 'missing-input', basis }
    if (digest !== input.sha256) return { state: 'input-changed', basis }
  }
  return { state: 'inputs-unchanged', basis }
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

export const outputInputsNeedReview = (result?: OutputRevisionResult): boolean =>
  result !== undefined && result.state !== 'inputs-unchanged' && result.state !== 'untracked'
