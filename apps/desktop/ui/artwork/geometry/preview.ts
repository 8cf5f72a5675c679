import { messageOf } from '@orvenix/common/message-of'
import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import { convertImage } from '@orvenix/model/artwork/convert'
import type { RawArtOptions } from '@orvenix/model/artwork/options'
import { SURROUND_MM } from '@orvenix/model/artwork/preview-layers'
import { paintOverlay, paintPreview } from './preview-picture.ts'

/** What the page asks of the worker. It keeps the image for all previews that follow. */
export type ArtPreviewRequest = { kind: 'image'; image: ArtGrayImage } | ({ kind: 'render'; id: number } & PreviewWish)

export interface PreviewWish {
  options: RawArtOptions
  /** How long the longer side of the picture is to be, in pixels. */
  pixels: number
  /** Whether the marks alone are needed, too. */
  overlay?: boolean
}

export type ArtPreviewResult =
  | { id: number; picture: ImageBitmap; overlay: Blob | null; marks: number }
  | { id: number; error: string }

export async function renderPreview(
  image: ArtGrayImage | null,
  request: Extract<ArtPreviewRequest, { kind: 'render' }>,
): Promise<ArtPreviewResult> {
  const { id, options, pixels, overlay = false } = request
  if (!image) return { id, error: 'Upload an image to preview.' }
  try {
    const conversion = convertImage(image, options)
    const { widthMm, heightMm } = conversion.options
    const [picture, marks] = [
      paintPreview(conversion, pixelsOf(widthMm + 2 * SURROUND_MM, heightMm + 2 * SURROUND_MM, pixels)),
      overlay ? paintOverlay(conversion, pixelsOf(widthMm, heightMm, pixels)) : null,
    ]
    return {
      id,
      overlay: marks && (await marks.convertToBlob()),
      // Written as a file, it would take half as long again, and stop the page while it is read.
      picture: picture.transferToImageBitmap(),
      marks: conversion.clipped.length,
    }
  } catch (error) {
    return { id, error: messageOf(error) }
  }
}

function pixelsOf(widthMm: number, heightMm: number, longest: number): { width: number; height: number } {
  const scale = longest / Math.max(widthMm, heightMm)
  return { width: Math.max(1, Math.round(widthMm * scale)), height: Math.max(1, Math.round(heightMm * scale)) }
}
