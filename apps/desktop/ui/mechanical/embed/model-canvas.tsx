import { onDemand } from '../../kit/on-demand.tsx'

/** The library that draws in 3D comes with the first model that is looked at. */
export const ModelCanvas = onDemand(
  async () => (await import('../viewer/model-viewer.tsx')).ModelViewer,
  'Opening model…',
)
