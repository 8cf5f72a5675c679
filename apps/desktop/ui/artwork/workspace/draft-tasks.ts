import { callWorker } from '../../kit/worker-call.ts'
import { type DraftAnswer, type DraftTask, runDraftTask } from '../geometry/draft-file.ts'

/** Up to here the page doesn't notice it. */
const SMALL = 500_000
const FAILED = 'The artwork could not be processed. Reload the app and try again.'

/** Has it done by a worker when it would hold up the page. */
export async function draftTask<Task extends DraftTask>(task: Task): Promise<DraftAnswer<Task>> {
  const [file] = Object.values(task) as [Blob]
  if (file.size <= SMALL) return runDraftTask(task)
  const reply = await callWorker<{ answer: DraftAnswer<Task> } | { error: string }>(
    () => new Worker(new URL('../geometry/draft-worker.ts', import.meta.url), { type: 'module' }),
    task,
    { messages: { failed: FAILED, timedOut: FAILED, cancelled: FAILED } },
  )
  if ('error' in reply) throw new Error(reply.error)
  return reply.answer
}

/** Images in base64, each encoded once. */
const encodedImages = new WeakMap<Blob, Promise<Blob>>()

export function encoded(image: Blob): Promise<Blob> {
  const text = encodedImages.get(image) ?? draftTask({ encode: image })
  encodedImages.set(image, text)
  text.catch(() => encodedImages.delete(image))
  return text
}
