import { boardSize } from '../pcb/drawn-parts.ts'
import type { BoardScene } from '../pcb/scene.ts'
import type { MadeFile, Making } from './made-file.ts'

/** A layer's file, with what it says of itself. */
export interface LayerFile extends MadeFile {
  fileFunction: string
  polarity: 'Positive' | 'Negative'
}

/** The job file calls some functions otherwise than the layers do. */
const CALLED: [RegExp, string][] = [
  [/^Soldermask/, 'SolderMask'],
  [/^Paste/, 'SolderPaste'],
  [/^Profile.*/, 'Profile'],
]

const nameInJob = (fileFunction: string) => CALLED.reduce((name, [from, to]) => name.replace(from, to), fileFunction)

/** The Gerber job file: it tells a manufacturer's programs which file is which layer, and how large the board is. */
export function jobFile(scene: BoardScene, layers: LayerFile[], { version, generatedAt }: Making): MadeFile {
  const size = boardSize(scene)
  const job = {
    Header: {
      GenerationSoftware: { Vendor: 'Tallvine', Application: 'Tallvine', Version: version },
      CreationDate: generatedAt,
    },
    GeneralSpecs: {
      ...(size && { Size: { X: size.width, Y: size.height } }),
      LayerNumber: scene.copper.length,
      BoardThickness: scene.thickness,
    },
    FilesAttributes: layers.map(({ name, fileFunction, polarity }) => ({
      Path: name,
      FileFunction: nameInJob(fileFunction),
      FilePolarity: polarity,
    })),
  }
  return { name: 'board-job.gbrjob', data: `${JSON.stringify(job, null, 2)}\n` }
}
