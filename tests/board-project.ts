import { createHash } from 'node:crypto'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { CoreClient } from '../apps/desktop/data/connection/client.ts'
import { settingsRevision } from '../model/standing.ts'
import type { TestCore } from './core-process.ts'

/** Files by path: a text, a record that is written as JSON, or null for a file that is to go. */
export type Files = Record<string, string | object | null>

export const digest = (text: string): string => createHash('sha256').update(text).digest('hex')

export const PCB = '(kicad_pcb (version 20241229))'
export const generatedAt = '2027-01-01T10:00:00Z'

/** A project of a running core service, whose files the test writes to the disk like any other program. */
export async function boardProject(core: TestCore, files: Files = {}) {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id, path: folder } = await client.createProject('Timer')
  async function write(changes: Files) {
    for (const [path, content] of Object.entries(changes)) {
      const file = join(folder, path)
      await mkdir(dirname(file), { recursive: true })
      if (content === null) await rm(file, { force: true })
      else await writeFile(file, typeof content === 'string' ? content : JSON.stringify(content))
    }
  }
  await write(files)
  return { client, id, write }
}

/** Has the PCB saved anew whenever somebody has looked at the project's files. */
export function saveAfterEachLook(
  { client, write }: Awaited<ReturnType<typeof boardProject>>,
  path = 'board.kicad_pcb',
) {
  const look = client.outputReceipts
  let version = 0
  client.outputReceipts = async (...asked) => {
    const found = await look(...asked)
    await write({ [path]: `${PCB} ${++version}` })
    return found
  }
}

/** What the receipts of a PCB's drawing and model have in common, for the PCB and the output as given. */
const madeFrom = (pcb: string, output: string) => ({
  source: 'board.kicad_pcb',
  sourceSha256: digest(pcb),
  artifactSha256: digest(output),
  generatedAt,
})

export const drawingReceipt = (pcb: string, drawing: string) => ({
  ...madeFrom(pcb, drawing),
  contract: 'tallvine.pcb-preview-revision.v1',
  artifact: 'renders/pcb.svg',
})

export const modelReceipt = (pcb: string, model: string) => ({
  ...madeFrom(pcb, model),
  contract: 'tallvine.board-model-revision.v1',
  artifact: 'renders/board.glb',
  dependencies: 'unverified',
  ledLensVersion: 1,
})

/** The design-rule report of a PCB, in a project that has no rules of its own. */
export const drcReport = async (pcb: string) => ({
  pcbRevision: { sha256: digest(pcb), bytes: pcb.length },
  sources: [{ path: 'board.kicad_pcb', sha256: digest(pcb) }],
  settingsSha256: await settingsRevision({ text: () => null }, 'drc'),
  violations: [{ type: 'clearance', severity: 'error', description: 'Too close.' }],
})

/** An assembly of the boards in these folders, each with one instance; their ids are the folders' names. */
export const assemblyOf = (...folders: string[]) => ({
  contract: 'tallvine.assembly.v1',
  sources: folders.map((id) => ({ id, name: id, location: 'project', directory: id })),
  instances: folders.map((id) => ({ id: `${id}-1`, sourceId: id, name: id })),
})
