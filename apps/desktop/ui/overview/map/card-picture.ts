import { createTaskQueue } from '@orvenix/common/tasks'
import { useEffect, useState } from 'react'
import { useObjectUrl } from '../../../data/accessors/project-blobs.ts'
import type { Size } from './map-geometry.ts'

/** One after another: each keeps the page busy for a moment. */
const inTurn = createTaskQueue()
/** Pixels for each unit of the map: as near as anybody looks where there are many boards. */
const SHARPNESS = 3

/**
 * The picture of a card. A drawing of a board has thousands of lines, and the browser draws all of them again whenever the
 * map has moved. Where there are many, pixels take its place as soon as they are there.
 */
export function useCardPicture(url: string | undefined, isReplaced: boolean, frame: Size): string | undefined {
  const { width, height } = frame
  const [made, setMade] = useState<{ url: string; pixels: Blob | null }>()
  useEffect(() => {
    if (!url || !isReplaced) return undefined
    let isWanted = true
    void inTurn(async () => {
      if (!isWanted) return
      const pixels = await pixelsOf(url, { width, height })
      if (isWanted) setMade({ url, pixels })
    }).catch(() => {}) // whoever shows the drawing finds out that it can't be read
    return () => {
      isWanted = false
    }
  }, [url, isReplaced, width, height])
  const drawn = useObjectUrl(made?.url === url ? made?.pixels : null)
  return (isReplaced && drawn) || url
}

async function pixelsOf(url: string, frame: Size): Promise<Blob | null> {
  const image = Object.assign(new Image(), { src: url })
  await image.decode()
  const scale = SHARPNESS * Math.min(frame.width / image.width, frame.height / image.height)
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(image.width * scale)
  canvas.height = Math.round(image.height * scale)
  canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height)
  return new Promise((resolve) => canvas.toBlob(resolve))
}
