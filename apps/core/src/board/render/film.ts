import sharp from 'sharp'
import type { BoardScene } from '../pcb/scene.ts'
import { captionsOf } from './captions.ts'
import type { Film, Scene, Take, VideoFormat } from './frames.ts'
import { makeModel } from './model.ts'
import { moments, type Preset } from './moves.ts'
import { writeMp4 } from './mp4.ts'
import type { Background } from './painter.ts'
import { writeWebm } from './webm.ts'

export interface VideoWishes {
  preset: Preset
  durationSec: number
  resolution: '720p' | '1080p'
  aspect: 'landscape' | 'square' | 'vertical'
  background: Background
  captions: boolean
  formats: VideoFormat[]
}

const RATE = 30
const LAMPS = 64
/** Frames in a scene: short ones keep all threads busy to the end, long ones need fewer key frames. */
const SCENE = 15

/** Everything that painting a video needs, and in which pieces that can be done. The saved `glb` has the parts' real shapes. */
export async function planFilm(
  board: BoardScene,
  name: string,
  wishes: VideoWishes,
  glb?: Uint8Array,
): Promise<Film & { scenes: Scene[] }> {
  const { preset, durationSec, background, formats } = wishes
  const [width, height] = sizeOf(wishes)
  const model = await makeModel(board, Math.max(width, height), LAMPS, [0, 1], glb)
  const count = durationSec * RATE
  const shots = moments(preset, count, model, width, height, wishes.captions)
  // The poster shows the board whole: exploded views end so.
  const poster = preset === 'explode' ? count - SCENE : 0
  return {
    model,
    look: { width, height, background, passes: 4, shaded: 1 },
    formats,
    rate: RATE,
    captions: wishes.captions ? await captionsOf(board, name, background, width, height) : [],
    gif: { every: 2, width: Math.round((640 * width) / Math.max(width, height)) },
    scenes: Array.from({ length: Math.ceil(count / SCENE) }, (_, index) => {
      const start = index * SCENE
      return { start, shots: shots.slice(start, start + SCENE), poster: start === poster }
    }),
  }
}

function sizeOf({ resolution, aspect }: VideoWishes): [width: number, height: number] {
  const narrow = resolution === '720p' ? 720 : 1080
  const wide = (narrow * 16) / 9
  return aspect === 'landscape' ? [wide, narrow] : aspect === 'square' ? [narrow, narrow] : [narrow, wide]
}

export interface CutFilm {
  videos: { format: VideoFormat; data: Uint8Array }[]
  poster: Uint8Array
}

/** Joins the scenes, in their order, to a file of each format. */
export async function cutFilm(takes: Take[], { look, formats, rate, gif }: Film): Promise<CutFilm> {
  const { width, height } = look
  const write: Record<VideoFormat, () => Promise<Uint8Array> | Uint8Array> = {
    mp4: () =>
      writeMp4(
        takes.flatMap(({ h264 }) => h264 ?? []),
        width,
        height,
        rate,
      ),
    webm: () =>
      writeWebm(
        takes.flatMap(({ vp8 }) => vp8),
        width,
        height,
        rate,
      ),
    gif: () =>
      joinGif(
        takes.flatMap((take) => take.gif),
        gif,
        rate,
      ),
  }
  const videos = await Promise.all(formats.map(async (format) => ({ format, data: await write[format]() })))
  const poster = takes.find((take) => take.poster)?.poster
  if (!poster) throw new Error('The video has no first frame.')
  return { videos, poster }
}

function joinGif(frames: Uint8Array[], { every, width }: Film['gif'], rate: number): Promise<Buffer> {
  const pageHeight = frames[0]!.length / width / 4
  const raw = { width, height: pageHeight * frames.length, channels: 4 as const, pageHeight }
  const delay = frames.map(() => Math.round((every * 1000) / rate))
  const stack = sharp(Buffer.concat(frames), { raw, limitInputPixels: false })
  return stack.gif({ loop: 0, delay, effort: 3, interFrameMaxError: 4 }).toBuffer()
}
