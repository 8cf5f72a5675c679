import sharp from 'sharp'
import type { BoardScene } from '../pcb/scene.ts'
import { VIEWS, type ViewName } from './camera.ts'
import { makeModel } from './model.ts'
import { Painter } from './painter.ts'

const [WIDTH, HEIGHT] = [1600, 1200]
const LAMPS = 112

/** The populated board, lit and shaded, as PNG; and the parts that it doesn't show. */
export async function boardPicture(
  scene: BoardScene,
  view: ViewName,
  glb?: Uint8Array,
): Promise<{ png: Buffer; missing: string[] }> {
  const model = await makeModel(scene, Math.max(WIDTH, HEIGHT), LAMPS, [view === 'bottom' ? 1 : 0], glb)
  const painter = new Painter(model, { width: WIDTH, height: HEIGHT, background: 'light', passes: 16, shaded: 4 })
  const image = sharp(painter.paint(VIEWS[view]), { raw: { width: WIDTH, height: HEIGHT, channels: 4 } })
  return { png: await image.removeAlpha().png().toBuffer(), missing: model.missing }
}
