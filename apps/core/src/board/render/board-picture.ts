import sharp from 'sharp'
import type { BoardScene } from '../pcb/scene.ts'
import { VIEWS, type ViewName } from './camera.ts'
import { makeModel } from './model.ts'
import { paint } from './painter.ts'

const [WIDTH, HEIGHT] = [1600, 1200]

/** The populated board, lit and shaded, as PNG; and the parts that it doesn't show. */
export async function boardPicture(scene: BoardScene, view: ViewName): Promise<{ png: Buffer; missing: string[] }> {
  const model = await makeModel(scene, Math.max(WIDTH, HEIGHT), VIEWS[view].turned)
  const pixels = paint(model, VIEWS[view], WIDTH, HEIGHT)
  const image = sharp(pixels, { raw: { width: WIDTH, height: HEIGHT, channels: 3 } })
  return { png: await image.png().toBuffer(), missing: model.missing }
}
