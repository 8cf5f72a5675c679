/*
 * Runs each draft task posted to this worker and answers with one message, `{ answer }` or `{
 * error }`.
 */
import '@orvenix/model/no-eval'
import { messageOf } from '@orvenix/common/message-of'
import { runDraftTask, type DraftTask } from './draft-file.ts'

addEventListener('message', ({ data }: MessageEvent<DraftTask>) => {
  runDraftTask(data).then(
    (answer) => postMessage({ answer }),
    (error: unknown) => postMessage({ error: messageOf(error) }),
  )
})
