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
