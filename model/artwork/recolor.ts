/*
 * Builds a function that moves a colour towards a ramp between a dark and a light end, at the
 * place its brightness gives.
 */
import type { ArtworkRecolor } from './options.ts'

export type Rgb = [red: number, green: number, blue: number]

/** How bright a colour looks, from 0 to 255. */
export const luma = ([red, green, blue]: Rgb): number => 0.299 * red + 0.587 * green + 0.114 * blue

/** What an effect makes of each colour. */
export function recoloring({ mode, amount, shadow, highlight }: ArtworkRecolor): (rgb: Rgb) => Rgb {
  if (mode === 'original' || amount === 0) return (rgb) => rgb
  const [dark, light] =
    mode === 'duotone' ? [channels(shadow), channels(highlight)] : [channels('#000000'), channels('#ffffff')]
  return (rgb) => {
    const tone = luma(rgb) / 255
    const blend = (channel: 0 | 1 | 2) => {
      // On the ramp from black to white, pure red has tone 0.299 and the target 76.245, so its red
      // channel of 255 becomes 166 at amount 0.5.
      const target = dark[channel] + (light[channel] - dark[channel]) * tone
      return Math.round(rgb[channel] + (target - rgb[channel]) * amount)
    }
    return [blend(0), blend(1), blend(2)]
  }
}

/**
 * Expects # and six digits, two for each channel; a short form such as #fff would give NaN.
 */
const channels = (hex: string) => [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16)) as Rgb
