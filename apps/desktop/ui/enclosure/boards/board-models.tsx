import { useStore } from 'zustand'
import { Disclosure } from '../../kit/disclosure.tsx'
import { PcbModelHealth } from '../../mechanical/embed/pcb-model-health.tsx'
import { PcbModelStatus } from '../../mechanical/embed/pcb-model-status.tsx'
import type { PcbModels } from '../../mechanical/models/pcb-models.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { modelsNeedAttention } from '../design/designer-state.ts'

/** What the detailed models of the boards show, and their files. */
export function BoardModels({ designer, models }: { designer: EnclosureDesigner; models: PcbModels }) {
  const needAttention = useStore(designer.view, modelsNeedAttention)
  const isIncomplete = Object.values(models.models).some(({ coverage }) => coverage.missing.length > 0)
  const label = models.loading
    ? 'Loading 3D models…'
    : needAttention || isIncomplete
      ? '3D models · needs review'
      : '3D models & downloads'
  return (
    <Disclosure label={label} data-enclosure-control="models">
      {!needAttention && <PcbModelHealth {...models} />}
      <PcbModelStatus {...models} />
    </Disclosure>
  )
}
