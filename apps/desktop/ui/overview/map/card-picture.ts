import { createTaskQueue } from '@orvenix/common/tasks'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { useObjectUrl } from '../../../data/accessors/project-blobs.ts'
import { handAtRest } from '../../../data/connection/hand.ts'
import type { DrawingBox } from '../../drawings/viewer/svg-geometry.ts'
import type { MapCamera } from './map-camera.ts'
import type { Size } from './map-geometry.ts'

// A drawing of a board has thousands of lines, and the browser draws all of them again whenever the map is drawn anew.
// Where there are many boards, cards show pixels instead, and the drawing itself only to those who look nearer.

/** Pixels for each unit of the map. */
const SHARPNESS = 1.5
/** Each picture that appears has the map drawn anew, so they appear a few at a time. */
const ROUND_MS = 250

/** One after another: each keeps the page busy for a moment. The browser packs their pixels when it has nothing to do. */
const inTurn = createTaskQueue()
const packing = new WeakMap<Blob, Promise<void>>()
/** Null for what can't be drawn. */
const pixelsOf = new WeakMap<Blob, Blob | null>()

/**
 * The address of the picture in as many pixels as its card needs; until they are there, that of the picture before it. Null
 * without a picture, and if it can't be drawn.
 */
export function useCardPixels(picture: Blob | null | undefined, frame: Size): string | null | undefined {
  const made = picture && pixelsOf.get(picture)
  const [pixels, setPixels] = useState(made)
  if (made !== undefined && made !== pixels) setPixels(made)
  useEffect(() => {
    if (!picture || pixelsOf.has(picture)) return undefined
    let isWanted = true
    const make = async () => {
      await handAtRest()
      if (!isWanted || packing.has(picture)) return
      const canvas = await drawn(picture, frame).catch(() => null)
      const pack = new Promise<Blob | null>((resolve) => (canvas ? canvas.toBlob(resolve) : resolve(null)))
      packing.set(
        picture,
        pack.then((packed) => void pixelsOf.set(picture, packed)),
      )
    }
    void inTurn(make)
      .then(() => packing.get(picture))
      .then(nextRound)
      .then(() => isWanted && setPixels(pixelsOf.get(picture)))
    return () => {
      isWanted = false
    }
  }, [picture, frame])
  const url = useObjectUrl(pixels)
  return pixels === null ? null : url
}

let round: Promise<void> | null = null
const nextRound = () =>
  (round ??= new Promise((resolve) => setTimeout(resolve, ROUND_MS)).then(handAtRest).then(() => {
    round = null
  }))

async function drawn(picture: Blob, frame: Size): Promise<HTMLCanvasElement> {
  const src = URL.createObjectURL(picture)
  try {
    const image = Object.assign(new Image(), { src })
    await image.decode()
    const fit = Math.min(frame.width / image.width, frame.height / image.height)
    const scale = SHARPNESS * fit * devicePixelRatio
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(image.width * scale)
    canvas.height = Math.round(image.height * scale)
    canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height)
    return canvas
  } finally {
    URL.revokeObjectURL(src)
  }
}

/** Whether the camera has come to rest so near to the card that its pixels would show. */
export const useIsNear = (camera: MapCamera | undefined, card: DrawingBox): boolean =>
  useSyncExternalStore(camera?.subscribe ?? toNothing, () => {
    if (!camera || camera.scaleOf(camera.restedAt) <= SHARPNESS) return false
    const { x, y, width, height } = camera.restedAt
    return card.x < x + width && card.x + card.width > x && card.y < y + height && card.y + card.height > y
  })

const toNothing = () => () => {}
