import { useEffect, useRef } from 'react'
import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import { convertImage } from '@orvenix/model/artwork/convert'
import type { ArtworkRecolor } from '@orvenix/model/artwork/options'
import { paintPreview } from '../geometry/preview-picture.ts'

const BOARD_MM = { widthMm: 30, heightMm: 20 }
const PIXELS = { width: 240, height: 160 }

interface Props extends ArtworkRecolor {
  /** With its colours. */
  image: ArtGrayImage
}

/** A small board that shows the image with an effect. It is painted: as a drawing it would hold up the slider that changes it. */
export function RecolorThumbnail({ image, mode, amount, shadow, highlight }: Props) {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    const conversion = convertImage(image, {
      ...BOARD_MM,
      style: 'realistic',
      color: 'white',
      outline: 'rectangle',
      marginMm: 1,
      pitchMm: 1,
      colorMode: 'multicolor',
      recolor: { mode, amount, shadow, highlight },
    })
    canvasRef.current?.getContext('2d')?.drawImage(paintPreview(conversion, PIXELS, true), 0, 0)
  }, [image, mode, amount, shadow, highlight])
  return <canvas ref={canvasRef} {...PIXELS} className="block w-full" aria-hidden />
}
