import { messageOf } from '@orvenix/common/message-of'
import type { ArtGrayImage } from './artwork.ts'
import { convertImage } from './convert.ts'
import type { RawArtOptions } from './options.ts'
import { SURROUND_MM } from './preview-layers.ts'
import { paintOverlay, paintPreview } from './preview-picture.ts'

/** What the page asks of the worker. It keeps the image for all previews that follow. */
export type ArtPreviewRequest =
  | { kind: 'image'; image: ArtGrayImage }
  | { kind: 'render'; id: number; options: RawArtOptions; overlay?: boolean }

/** `overlay` has the marks alone, where they were asked for. */
export type ArtPreviewResult =
  | { id: number; picture: Blob; overlay: Blob | null; marks: number }
  | { id: number; error: string }

/** Of the longer side, sharp enough to be looked at closely. */
const PICTURE_PIXELS = 2048

export async function renderPreview(
  image: ArtGrayImage | null,
  request: Extract<ArtPreviewRequest, { kind: 'render' }>,
): Promise<ArtPreviewResult> {
  const { id, options, overlay = false } = request
  if (!image) return { id, error: 'Upload an image to preview.' }
  try {
    const conversion = convertImage(image, options)
    const { widthMm, heightMm } = conversion.options
    const [picture, marks] = [
      paintPreview(conversion, pixelsOf(widthMm + 2 * SURROUND_MM, heightMm + 2 * SURROUND_MM)),
      overlay ? paintOverlay(conversion, pixelsOf(widthMm, heightMm)) : null,
    ]
    return {
      id,
      picture: await picture.convertToBlob(),
      overlay: marks && (await marks.convertToBlob()),
      marks: conversion.clipped.length,
    }
  } catch (error) {
    return { id, error: messageOf(error) }
  }
}

function pixelsOf(widthMm: number, heightMm: number): { width: number; height: number } {
  const scale = PICTURE_PIXELS / Math.max(widthMm, heightMm)
  return { width: Math.max(1, Math.round(widthMm * scale)), height: Math.max(1, Math.round(heightMm * scale)) }
}
