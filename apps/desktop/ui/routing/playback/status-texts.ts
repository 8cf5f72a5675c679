/*
 * Turns the state of a routing film into two short lines of text, without keeping anything itself.
 * One tells which frame is shown and, at the end, how the run came out; the other how fast it is
 * drawn. Both list their parts in order and join those that apply.
 */
import type { RouteProgressEvent } from '@orvenix/model/routing'
import type { CinemaRun } from './cinema-run.ts'
import type { CinemaPerf } from './playback.ts'

/** What the shown frame tells. */
export function frameStatusText(run: CinemaRun | undefined, cursor: number): string {
  const frames = run?.frames ?? []
  const last = frames.at(-1)
  if (!run || !last || cursor < 0) return run?.meta ? 'waiting for frames…' : 'no routing run yet'
  const frame = frames[cursor]
  if (!frame) return ''
  // An evicted run counts by the frames' own seq, such as `frame 1200/1700 (500 kept)`; otherwise
  // cursor 0 of 40 reads `frame 1/40`.
  const place = run.evicted
    ? `frame ${frame.seq}/${last.seq} (${frames.length} kept)`
    : `frame ${cursor + 1}/${frames.length}`
  const parts = [place, stepText(frame.event), `${(frame.elapsedMs / 1000).toFixed(1)}s`]
  if (run.result && frame === last) {
    const { complete, open, stats } = run.result
    const routed = `${complete.length}/${complete.length + open.length} routed, ${open.length} open`
    parts.push(`done: ${routed}, ${stats.vias} vias, ${stats.segments} segments`)
  }
  return parts.join('  ·  ')
}

function stepText({ kind, passNo, netNumber, status, coupled }: RouteProgressEvent): string {
  // Comparing with undefined keeps pass 0 in the text, which a plain truth test would drop.
  return [
    kind,
    passNo !== undefined && `pass ${passNo}`,
    netNumber !== undefined && `net ${netNumber}`,
    status && `→ ${status}`,
    kind === 'pair' && (coupled ? 'coupled' : 'uncoupled'),
  ]
    .filter(Boolean)
    .join(' ')
}

/** How the film arrives and how fast it is drawn. */
export function perfStatusText({ fps, drawMs, dropped }: CinemaPerf, shapes = 0): string {
  return [
    fps > 0 && `${fps.toFixed(fps < 10 ? 1 : 0)} f/s`,
    drawMs > 0 && `draw ${drawMs.toFixed(1)} ms`,
    shapes > 0 && `${shapes} shapes`,
    dropped > 0 && `${dropped} dropped`,
  ]
    .filter(Boolean)
    .join(' · ')
}
