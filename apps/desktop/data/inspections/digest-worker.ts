import { sha256 } from '@orvenix/common/sha256'
import { createTaskQueue } from '@orvenix/common/tasks'

export interface DigestRequest {
  file: Blob
  reply: MessagePort
}

export type DigestReply = { digest: string } | { error: unknown }

// One file after another: together, a project's outputs would be more than fits into memory.
const enqueue = createTaskQueue()

addEventListener('message', ({ data: { file, reply } }: MessageEvent<DigestRequest>) => {
  enqueue(async () => sha256(new Uint8Array(await file.arrayBuffer()))).then(
    (digest) => reply.postMessage({ digest } satisfies DigestReply),
    (error: unknown) => reply.postMessage({ error } satisfies DigestReply),
  )
})
