import * as v from 'valibot'

const MIB = 1024 * 1024
const text = (/** @type {number} */ min, /** @type {number} */ max) =>
  v.pipe(v.string(), v.minLength(min), v.maxLength(max))

const base64 = (/** @type {number} */ max) =>
  v.pipe(
    v.string(),
    v.maxLength(max),
    v.check((data) => data.length % 4 === 0 && /^[A-Za-z0-9+/]*={0,2}$/.test(data)),
  )

const Snapshot = v.strictObject({
  schema: v.literal('tallvine.project-share.v1'),
  name: text(1, 120),
  capturedAt: v.pipe(v.string(), v.isoTimestamp()),
  boards: v.array(
    v.strictObject({
      id: text(1, 80),
      name: text(1, 120),
      sourceAvailable: v.boolean(),
      checks: v.strictObject({ state: v.picklist(['no-report', 'unverified']), findingCount: v.nullable(v.number()) }),
      model: v.strictObject({ contentType: v.literal('model/gltf-binary'), dataBase64: base64(14 * MIB) }),
      preview: v.strictObject({ contentType: v.literal('image/png'), dataBase64: base64(8 * MIB) }),
    }),
  ),
})

const Messages = v.array(
  v.object({
    id: v.string(),
    threadId: v.string(),
    role: v.picklist(['user', 'assistant', 'tool', 'system']),
    contentMd: v.string(),
    parts: v.array(v.variant('type', [v.object({ type: v.literal('text'), text: v.string() })])),
    runId: v.nullable(v.string()),
    status: v.optional(v.literal('queued')),
    createdAt: v.string(),
  }),
)

/** @param {unknown} snapshot */
export const snapshots = (snapshot) => ({ valibot: () => v.parse(Snapshot, snapshot) })

/** @param {unknown} messages */
export const messages = (messages) => ({ valibot: () => v.parse(Messages, messages) })
