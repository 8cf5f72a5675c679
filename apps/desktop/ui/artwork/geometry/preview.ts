import { messageOf } from '@orvenix/common/message-of'
import type { ArtGrayImage } from './artwork.ts'
import { convertImage } from './convert.ts'
import type { RawArtOptions } from './options.ts'
import { artworkOverlaySvg, previewSvg } from './preview-svg.ts'

/** What the page asks of the worker. It keeps the image for all drawings that follow. */
export type ArtPreviewRequest =
  | { kind: 'image'; image: ArtGrayImage }
  | { kind: 'render'; id: number; options: RawArtOptions }

export type ArtPreviewResult =
  | { id: number; svg: string; overlaySvg: string; marks: number }
  | { id: number; error: string }

export function renderPreview(image: ArtGrayImage | null, id: number, options: RawArtOptions): ArtPreviewResult {
  if (!image) return { id, error: 'Upload an image to preview.' }
  try {
    const conversion = convertImage(image, options)
    return {
      id,
      svg: previewSvg(conversion.options, conversion.clipped),
      overlaySvg: artworkOverlaySvg(conversion),
      marks: conversion.clipped.length,
    }
  } catch (error) {
    return { id, error: messageOf(error) }
  }
}
