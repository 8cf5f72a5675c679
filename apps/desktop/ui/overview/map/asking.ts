import type { AssemblySelection } from '../../../data/inspections/assembly.ts'
import { askAboutSurface } from '../../state/assistant.ts'

/** What an agent is told wherever boards are shown as they are declared. */
export const NOT_ESTABLISHED = {
  declaredConnectionsOnly: true,
  physicalArrangement:
    'Logical map only. Installed transforms, assembly alignment and physical fit are not established.',
}

/** Drafts a question about one board of the project; `available` tells whether its files are there. */
export function askAboutBoard(selection: AssemblySelection | null, name: string, available: boolean): void {
  if (!selection) return
  const details = JSON.stringify({
    selection,
    available,
    instruction:
      'Verify the current project declaration and whether this source is shared. Inspect saved source and declared connections before proposing changes; connection compatibility is unverified.',
  })
  askAboutSurface(
    { projectId: selection.projectId, label: `Board / ${name}`, details },
    available
      ? `Review ${name} and its board connections. Explain what needs attention before changing the design.`
      : `Help resolve the missing source for ${name}. Check project files and the declared origin first.`,
  )
}
