import { posix } from 'node:path'
import { Hash } from '@orvenix/model/fields'
import { PcbDisplay } from '@orvenix/model/pcb-display'
import * as z from 'zod'
import type { RealShapes } from '../kicad/part-shapes.ts'
import type { Project } from '../projects/project.ts'
import { soundRecord } from '../projects/record-file.ts'

/** Lies beside each model, for the next time that the project is opened. */
export const KeptDisplay = z.object({
  maker: z.string(),
  modelSha256: Hash,
  answer: PcbDisplay,
  /** The parts with their real shapes. */
  real: z.array(z.string()),
})
export type KeptDisplay = z.infer<typeof KeptDisplay>

/** Where the detailed model of a board lies. */
export function modelPathOf(boardPath: string): string {
  const { dir, name } = posix.parse(boardPath)
  return posix.join('renders/display', dir, `${name}.glb`)
}

/** The model of a board with the parts that look real in it, if it was made of this very revision. */
export async function realShapes(
  project: Project,
  boardPath: string,
  pcbRevision: string,
): Promise<RealShapes | undefined> {
  const path = modelPathOf(boardPath)
  const kept = await keptDisplay(project, path, pcbRevision)
  return kept && kept.real.length > 0 ? { glb: await project.read(path), refs: kept.real } : undefined
}

/** What is known of a model, if it is still the one that was made of this revision. */
export async function keptDisplay(
  project: Project,
  modelPath: string,
  pcbRevision: string,
): Promise<KeptDisplay | undefined> {
  const path = `${modelPath}.json`
  const kept = (await project.find(path)) && soundRecord(await project.read(path), KeptDisplay)
  const isSame = kept?.answer.pcbRevision === pcbRevision && (await project.sha256(modelPath)) === kept.modelSha256
  return isSame ? kept : undefined
}
