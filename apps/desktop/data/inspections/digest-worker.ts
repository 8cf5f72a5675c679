import { sha256 } from '@orvenix/common/sha256'
import { createTaskQueue } from '@orvenix/common/tasks'
import { answerRequests } from './worker-requests.ts'

// One file after another: together, a project's outputs would be more than fits into memory.
const enqueue = createTaskQueue()

answerRequests((file: Blob) => enqueue(async () => sha256(new Uint8Array(await file.arrayBuffer()))))
