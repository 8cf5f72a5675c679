import { useTrustedReceipt } from '../models/trusted-receipt.ts'
import { ModelExportNotes } from './model-export-notes.tsx'

interface Props {
  projectId: string
  /** Is told when a question about the notes has been prepared. */
  onAsk?: () => void
}

/** The notes on the project's own board model, while its receipt can be trusted. */
export function BoardModelExportDetails({ projectId, onAsk }: Props) {
  const { receipt } = useTrustedReceipt(projectId)
  const { warnings = [], modelProjectDirectory } = receipt ?? {}
  if (warnings.length === 0 && modelProjectDirectory === undefined) return null
  return <ModelExportNotes {...{ projectId, warnings, modelProjectDirectory, onAsk }} />
}
