import type { OrderVendor, ProjectOrder } from '@orvenix/model/orders'
import { PCB_PATH } from '@orvenix/model/project-files'
import { Board } from '../projects/boards.ts'
import { aboutChangedOriginal, changedOriginal } from '../projects/imported-board.ts'
import { readManifest } from '../projects/projects.ts'
import type { Project } from '../projects/project.ts'
import { fabricationPackages, LAYER_FILE } from './fabrication-packages.ts'
import { savedCheck } from './saved-checks.ts'

const VENDORS: OrderVendor[] = [
  { id: 'jlcpcb', label: 'JLCPCB', enabled: true },
  { id: 'pcbway', label: 'PCBWay', enabled: true },
  { id: 'laser', label: 'Laser cutting', enabled: false },
  { id: 'cnc', label: 'CNC milling', enabled: false },
]

/**
 * Whether the board at the project's root can be ordered, by its files and reports as they are saved. What can be cured with a
 * press blocks it; what the checks have found is for the designer to judge. `fabricationZip` is the package to order with.
 */
export async function orderReadiness(
  project: Project,
  signal: AbortSignal,
): Promise<{ order: ProjectOrder; fabricationZip: string | undefined }> {
  const board = new Board(project)
  const pcb = await board.text(PCB_PATH)
  const [drc, erc] = await Promise.all([savedCheck(board, 'drc'), savedCheck(board, 'erc')])
  const manifest = await readManifest(project.folder)
  const original = manifest && (await changedOriginal(project, manifest))
  const packages = pcb === null ? [] : await fabricationPackages(board, pcb, signal)
  const [current] = packages.filter(({ fault }) => !fault).toSorted((a, b) => (a.madeAt < b.madeAt ? 1 : -1))
  const faults = packages.flatMap(({ fault }) => fault ?? [])
  const reasons = [
    ...(pcb === null ? ['There is no board yet.'] : []),
    ...drc.toDo,
    ...erc.toDo,
    ...(pcb !== null && packages.length === 0 ? ['There is no fabrication ZIP yet.'] : []),
    ...(current ? [] : faults),
  ]
  const order: ProjectOrder = {
    ready: reasons.length === 0,
    hasGerbers: (await project.files()).some(({ path }) => path.startsWith('exports/') && LAYER_FILE.test(path)),
    hasFabricationZip: packages.length > 0,
    hasRouted: /\((?:segment|arc)\s/.test(pcb ?? ''),
    hasKicadPcb: pcb !== null,
    checks: { drc: drc.status, erc: erc.status },
    reasons,
    warnings: [
      ...drc.findings,
      ...erc.findings,
      ...(original ? [aboutChangedOriginal(original)] : []),
      ...(pcb !== null && erc.status === 'not_applicable'
        ? ['There is no schematic with which the board agrees.']
        : []),
      ...(current ? faults : []),
    ],
    vendors: VENDORS,
  }
  return { order, fabricationZip: current?.path }
}
