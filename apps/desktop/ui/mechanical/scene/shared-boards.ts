import type { Object3D } from 'three'

/** Weakly, by the bytes of their files: a board goes when no scene shows it any more. */
const known = new WeakMap<ArrayBuffer, WeakRef<Object3D>>()
const reading = new WeakMap<ArrayBuffer, Promise<Object3D>>()

/**
 * The same boards are shown by more than one scene, and reading a large one takes seconds. So it is read once: every further
 * scene gets a copy that shares its shapes and materials. Each may dispose of them; who still shows them draws them anew.
 */
export async function sharedBoard(data: ArrayBuffer, read: () => Promise<Object3D>): Promise<Object3D> {
  const shown = known.get(data)?.deref()
  if (shown) return shown.clone()
  const underWay = reading.get(data)
  if (underWay) return (await underWay).clone()
  const start = read()
  reading.set(data, start)
  try {
    const board = await start
    known.set(data, new WeakRef(board))
    return board
  } finally {
    reading.delete(data)
  }
}
