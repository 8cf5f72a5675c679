import type { ComponentType } from 'react'
import type { PcbModels } from '../../mechanical/models/pcb-models.ts'
import type { EnclosureDesigner } from '../design/designer.ts'

interface PanelProps {
  designer: EnclosureDesigner
  models?: PcbModels
  onChooseCase?: () => void
}

const FILES = import.meta.glob<Record<string, ComponentType<PanelProps>>>(
  ['../{boards,case,ports,fit,scene}/*.tsx', '!../**/*.test.tsx'],
  { eager: true },
)

/** A panel of the designer by its name, as soon as there is one. */
export function Panel({ name, ...props }: PanelProps & { name: string }) {
  const Found = Object.values(FILES).find((file) => name in file)?.[name]
  return Found ? <Found {...props} /> : null
}
