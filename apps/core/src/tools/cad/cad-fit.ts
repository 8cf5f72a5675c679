import { StepPreview } from '@orvenix/model/mechanical'
import { AssemblyRelativePath } from '@orvenix/model/paths'
import * as z from 'zod'
import { inWorker } from '../../heavy/in-worker.ts'
import { defineTool } from '../tool.ts'

const LARGEST_MB = 50

export const cadFit = defineTool({
  name: 'cad_fit',
  toolset: 'cad',
  title: 'Preview a STEP file',
  description: 'Gives the shape of a STEP file as an STL in millimetres.',
  args: z.object({
    action: z.literal('model_preview'),
    sourcePath: AssemblyRelativePath.describe('The STEP file.'),
  }),
  answer: StepPreview,
  readOnly: true,
  job: true,
  bare: true,
  forScreens: true,
  refusedWith: 422,
  async run({ sourcePath }, { project, signal, progress }) {
    const source = await project.find(sourcePath)
    if (!source) throw new Error(`${sourcePath} is missing.`)
    if (source.stats.size > LARGEST_MB * 2 ** 20) {
      throw new Error(`This STEP file is larger than ${LARGEST_MB} MB.`)
    }
    progress(0, 'Reads the STEP file')
    const mesh = await inWorker('previewStep', { data: await project.read(sourcePath) }, signal)
    return { mesh: Buffer.from(mesh).toString('base64'), format: 'stl' as const }
  },
})
