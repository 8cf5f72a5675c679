import { existsSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'
import type { Film, Scene, Take } from '../board/render/frames.ts'
import type { Painted } from './frame-worker.ts'

/** The build puts it beside the core service. */
const PROGRAM = fileURLToPath(new URL('./frame-worker.js', import.meta.url))

/** More of them are hardly faster, and each takes 0.1 GB. */
const MOST_THREADS = 4

/** Paints the scenes in several threads, which end with the signal. The takes come in the order of the film. */
export async function paintFilm(
  film: Film,
  scenes: Scene[],
  signal: AbortSignal,
  progress: (fraction: number) => void,
): Promise<Take[]> {
  signal.throwIfAborted()
  const count = scenes.reduce((sum, { shots }) => sum + shots.length, 0)
  let painted = 0
  const onFrame = () => progress(++painted / count)
  const takes: Take[] = []
  if (!existsSync(PROGRAM)) {
    // Started from its source, as in tests.
    const { sceneMaker } = await import('../board/render/frames.ts')
    const make = sceneMaker(film, onFrame)
    for (const scene of scenes) takes.push(await make(scene))
    return takes
  }
  const waiting = [...scenes]
  const threads = Math.min(MOST_THREADS, Math.max(1, availableParallelism() - 1), scenes.length)
  const workers = Array.from({ length: threads }, () => new Worker(PROGRAM, { workerData: film }))
  try {
    await new Promise<void>((resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason as Error), { once: true })
      for (const worker of workers) {
        const next = () => {
          const scene = waiting.shift()
          if (scene) worker.postMessage(scene)
        }
        worker.on('error', reject)
        worker.on('message', (message: Painted) => {
          if ('frame' in message) return onFrame()
          takes.push(message.take)
          if (takes.length === scenes.length) resolve()
          else next()
        })
        next()
      }
    })
  } finally {
    await Promise.all(workers.map((worker) => worker.terminate()))
  }
  return takes.toSorted((a, b) => a.start - b.start)
}
