/*
 * Pulls a colour by a given share towards the grey of its brightness, or towards a blend of a
 * shadow and a highlight colour.
 */
import type { ArtworkRecolor } from './options.ts'

export type Rgb = [red: number, green: number, blue: number]

/** How bright a colour looks, from 0 to 255. */
export const luma = ([red, green, blue]: Rgb): number => 0.299 * red + 0.587 * green + 0.114 * blue

export function recolorRgb(rgb: Rgb, { mode, amount, shadow, highlight }: ArtworkRecolor): Rgb {
  if (mode === 'original' || amount === 0) return rgb
  const tone = luma(rgb)
  const [dark, light] = [channels(shadow), channels(highlight)]
  return rgb.map((value, channel) => {
    // A shadow channel of 0 and a highlight of 200 give 40 for a tone of 51; half the amount then
    // takes a value of 100 to 70.
    const target = mode === 'grayscale' ? tone : dark[channel]! + ((light[channel]! - dark[channel]!) * tone) / 255
    return Math.round(value + (target - value) * amount)
  }) as Rgb
}

/**
 * Needs the long form "#rrggbb": in "#abc" the last channel would be NaN.
 */
const channels = (hex: string) => [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16))
