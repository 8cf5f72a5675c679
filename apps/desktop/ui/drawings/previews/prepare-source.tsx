import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { useLivePreview } from '../../../data/previews/live-preview.ts'

interface Props {
  projectId: string
  directory?: string
  board?: BoardSourceSelection
}

/** Shows nothing, and keeps all previews of a board up to date: they are there when a view asks for them. */
export function PrepareSource(source: Props) {
  useLivePreview('pcb', source)
  useLivePreview('schematic', source)
  useLivePreview('layers', source)
  useLivePreview('model', source)
  return null
}
