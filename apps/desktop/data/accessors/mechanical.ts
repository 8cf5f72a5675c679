import type { CoreClient } from '../connection/client.ts'
import { useCoreClient } from '../connection/provider.tsx'

/** What the mechanical assembly and the detailed models of boards need of the core service. */
export type MechanicalCore = Pick<
  CoreClient,
  'baseUrl' | 'getProject' | 'readFile' | 'readFileBlob' | 'writeFile' | 'callTool' | 'waitJob'
>

export const useMechanicalCore = (): MechanicalCore => useCoreClient()
