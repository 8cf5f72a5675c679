import '@orvenix/model/no-eval'
import { bytesToBase64 } from '@orvenix/common/base64'
import { ProjectShareSnapshot } from '@orvenix/model/sharing'
import { MessageRecord } from '@orvenix/model/threads'
import { compare, type Peers } from '../compare.ts'

const MIB = 1024 * 1024

/** Checking records: a few with megabytes of text in them, and many small ones. */
export default async function validate(peers: Peers) {
  const snapshot = JSON.stringify(makeSnapshot())
  const parsedSnapshot: unknown = JSON.parse(snapshot)
  await compare('A shared project with 28 MiB of Base64', {
    floor: { 'JSON.parse of its text': () => JSON.parse(snapshot) },
    ours: { 'model/sharing': () => ProjectShareSnapshot.parse(parsedSnapshot) },
    peers: peers['snapshots']?.(parsedSnapshot),
  })

  const messages = JSON.stringify(Array.from({ length: 20_000 }, (_, index) => makeMessage(index)))
  const parsedMessages: unknown[] = JSON.parse(messages)
  await compare('20,000 chat messages', {
    floor: { 'JSON.parse of their text': () => JSON.parse(messages) },
    ours: { 'model/threads': () => parsedMessages.map((message) => MessageRecord.parse(message)) },
    peers: peers['messages']?.(parsedMessages),
  })
}

function makeSnapshot(): ProjectShareSnapshot {
  const file = bytesToBase64(Uint8Array.from({ length: 1.5 * MIB }, (_, i) => Math.imul(i, 2_654_435_761) >>> 13))
  const base64 = (length: number, start = '') => (start + file.repeat(5)).slice(0, length)
  return {
    schema: 'tallvine.project-share.v1',
    name: 'Lamp',
    capturedAt: '2026-05-04T12:30:00Z',
    boards: Array.from({ length: 4 }, (_, index) => ({
      id: `board-${index}`,
      name: `Board ${index}`,
      sourceAvailable: true,
      checks: { state: 'no-report', findingCount: null },
      model: { contentType: 'model/gltf-binary', dataBase64: base64(5 * MIB) },
      preview: { contentType: 'image/png', dataBase64: base64(2 * MIB, 'iVBORw0KGgo') },
    })),
  }
}

function makeMessage(index: number): MessageRecord {
  const text = `Moved R${index} closer to U${index % 9} and routed its net again.`
  return {
    id: `msg_${index}`,
    threadId: 'thr_1',
    role: index % 2 ? 'assistant' : 'user',
    contentMd: text,
    parts: [{ type: 'text', text }],
    runId: index % 2 ? `run_${index}` : null,
    createdAt: '2026-05-04T12:30:00Z',
  }
}
