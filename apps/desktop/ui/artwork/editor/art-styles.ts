/*
 * Gives the model's art styles their display texts; a style added to the type fails to compile
 * until both records name it.
 */
import { ART_STYLES, type ArtStyle } from '@orvenix/model/artwork/options'

/** How a picture of one colour is drawn. */
export const STYLE_LABELS: Record<ArtStyle, string> = {
  realistic: 'Halftone',
  retro: 'Line hatch',
  poster: 'Solid silhouette',
}

export const STYLE_HELP: Record<ArtStyle, string> = {
  realistic: 'Halftone dots — the photograph look.',
  retro: 'Horizontal line hatch.',
  poster: 'One clean cut (threshold).',
}

export const STYLES = ART_STYLES.map((id) => ({ id, label: STYLE_LABELS[id] }))
