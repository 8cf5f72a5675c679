/*
 * Moves the cursor of the cinema store on by a timer while a film plays, and turns key presses
 * into the store's actions. The timer starts anew when playing, the speed or the visibility
 * changes; both handlers read the rest of the state at the moment they run, so they don't work
 * with old values.
 */
import { useEffect } from 'react'
import { isEditable } from '../../kit/focus/keys.ts'
import { useCinemaStore } from './playback.ts'

/** Moves the film on while it is played, and gives it its keys, as long as the calling screen shows one. */
export function usePlaying(isShown: boolean): void {
  const playing = useCinemaStore((state) => state.playing)
  const playbackMs = useCinemaStore((state) => state.playbackMs)
  useEffect(() => {
    if (!playing || !isShown) return undefined
    const timer = setInterval(showNextFrame, playbackMs)
    return () => clearInterval(timer)
  }, [playing, isShown, playbackMs])
  // Apart from the timer, because the keys also have to work while the film stands still.
  useEffect(() => {
    if (!isShown) return undefined
    addEventListener('keydown', onKeyDown)
    return () => removeEventListener('keydown', onKeyDown)
  }, [isShown])
}

function showNextFrame() {
  const { runs, activeRunId, cursor, seek, setPlaying } = useCinemaStore.getState()
  const frames = runs.get(activeRunId ?? '')?.frames ?? []
  // The last frame stays for one more interval before playing ends. A run without frames ends it
  // at once, as -1 is not below -1.
  if (cursor >= frames.length - 1) setPlaying(false)
  else seek(cursor + 1)
}

function onKeyDown(event: KeyboardEvent) {
  if (event.metaKey || event.ctrlKey || event.altKey || isEditable(event.target)) return
  const { togglePlaying, step, seek, goLive } = useCinemaStore.getState()
  if (event.key === ' ') {
    event.preventDefault() // the page would scroll
    togglePlaying()
  } else if (event.key === '[') step(-1)
  else if (event.key === ']') step(1)
  else if (event.key === 'Home') seek(0)
  else if (event.key === 'End') goLive()
}
