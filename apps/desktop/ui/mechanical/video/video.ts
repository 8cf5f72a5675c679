import type { FileEntry } from '@orvenix/model/projects'
import type { VideoInputState } from '../../../data/inspections/video-check.ts'

const INPUT_LABELS: Record<VideoInputState, string> = {
  'inputs-unchanged': 'Models unchanged since video export',
  'inputs-changed': 'Video model inputs changed',
  'missing-input': 'A recorded video model is missing',
  'artifact-changed': 'Video file changed · Source unverified',
  'missing-artifact': 'Saved video is missing',
  'board-source-changed': 'PCB changed since the video’s board model',
  'board-source-unverified': 'Video board model · PCB source unverified',
  untracked: 'Saved video · Source unverified',
}

/** Whether a product video still shows its models, in words. */
export const videoInputLabel = (state: VideoInputState = 'untracked'): string => INPUT_LABELS[state]

/** What the user chooses for a video, as the tool takes it. */
export interface ProductVideoForm {
  preset: string
  resolution: string
  aspect: string
  background: string
  durationSec: number
  captions: boolean
}

export const DEFAULT_FORM: ProductVideoForm = {
  preset: 'review',
  resolution: '720p',
  aspect: 'landscape',
  background: 'light',
  durationSec: 6,
  captions: true,
}

export const VIDEO_PRESETS = {
  review: 'Review (title, orbit, flip, assemble)',
  orbit: 'Orbit',
  explode: 'Exploded → assembled',
  flip: 'Top / bottom',
  push_in: 'Push-in',
}
export const VIDEO_RESOLUTIONS = { '720p': '720p', '1080p': '1080p' }
export const VIDEO_ASPECTS = { landscape: 'Landscape', square: 'Square', vertical: 'Vertical' }
export const VIDEO_BACKGROUNDS = { light: 'Light', dark: 'Dark', transparent: 'Transparent (GIF)' }
export const VIDEO_DURATIONS = [4, 6, 8, 12]

/** The saved video to play: every browser knows the first of these formats that is there. */
export function pickPreview(files: readonly FileEntry[]): FileEntry | null {
  const saved = files.filter(({ size }) => size > 0)
  const found = ['.mp4', '.webm', '.gif'].map((ending) => saved.find(({ path }) => path.endsWith(ending)))
  return found.find(Boolean) ?? null
}

/** The videos of the board whose files begin with the prefix, the newest first. */
export const savedVideos = (files: readonly FileEntry[], prefix: string): FileEntry[] =>
  files
    .filter(({ path }) => path.startsWith(`${prefix}exports/product-video.`) && /\.(mp4|webm|gif)$/i.test(path))
    .toSorted((a, b) => Number(a.mtime < b.mtime) - Number(a.mtime > b.mtime))
