import { parentPort, workerData } from 'node:worker_threads'
import { type Film, type Scene, sceneMaker, type Take } from '../board/render/frames.ts'

/** One of the threads that paint a video: gets scenes of it, and gives each back as a whole. */
export type Painted = { frame: true } | { take: Take }

const tell = (painted: Painted) => parentPort?.postMessage(painted)
const make = sceneMaker(workerData as Film, () => tell({ frame: true }))

parentPort?.on('message', (scene: Scene) => void make(scene).then((take) => tell({ take })))
