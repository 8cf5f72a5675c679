/*
 * Runs placement jobs outside the page's thread and answers each message with a packed result or,
 * on failure, an error text.
 */
import '@orvenix/model/no-eval'
import { messageOf } from '@orvenix/common/message-of'
import { runPlacementJob } from './moves/run-job.ts'
import { packResult, unpackJob, type SentJob } from './moves/transfer.ts'

addEventListener('message', ({ data }: MessageEvent<SentJob>) => {
  try {
    postMessage(packResult(runPlacementJob(unpackJob(data))))
  } catch (error) {
    postMessage({ error: messageOf(error) })
  }
})
