/*
 * Plays a muted, looping video with a play button, a slider and a full-screen button below it. The
 * video element holds the truth: its events set whether it plays and how long it is, and the
 * controls only ask it to change. While it plays, its position is copied into state on each
 * animation frame, which moves the slider and the clock.
 */
import { type ComponentProps, useEffect, useRef, useState } from 'react'
import { CanvasToolButton } from '../kit/bars/canvas-tool-button.tsx'
import { cn } from '../kit/cn.ts'

interface Props extends Pick<ComponentProps<'video'>, 'src' | 'onLoadedData' | 'onError'> {
  /** Names it for who can't see it. */
  label: string
  /** Of the picture. */
  className?: string | undefined
}

/**
 * The whole frame goes full screen, so the controls stay in sight; the height kept free below the
 * picture is theirs.
 */
const FRAME =
  'w-fit max-w-full overflow-hidden rounded-lg border border-border bg-panel [&:fullscreen]:grid [&:fullscreen]:content-center [&:fullscreen>video]:mx-auto [&:fullscreen>video]:max-h-[calc(100vh-3rem)]'

/**
 * Minutes and seconds, rounded down: 75.9 becomes 1:15, and 5 becomes 0:05.
 */
const clock = (seconds: number) => `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`

/**
 * Plays a short film over and over, with its controls below the picture. The browser's own lie over it, darken what is written
 * there, and keep all keys to themselves.
 */
export function VideoPlayer({ label, className, onLoadedData, ...video }: Props) {
  const frameRef = useRef<HTMLDivElement>(null)
  const videoRef = useRef<HTMLVideoElement>(null)
  const [playing, setPlaying] = useState(false)
  const [time, setTime] = useState(0)
  const [duration, setDuration] = useState(0)

  useEffect(() => {
    if (!playing) return undefined
    // The browser's own timeupdate event comes only a few times a second, too seldom for a smooth
    // slider. Each frame asks for the next and stores its handle, so the cleanup cancels the one
    // still pending.
    let next = requestAnimationFrame(function follow() {
      setTime(videoRef.current?.currentTime ?? 0)
      next = requestAnimationFrame(follow)
    })
    return () => cancelAnimationFrame(next)
  }, [playing])

  // State isn't set here but by onPlay and onPause, so the button is also right when the browser
  // pauses the video itself.
  const toggle = () => (playing ? videoRef.current?.pause() : void videoRef.current?.play())
  const toggleWhole = () =>
    void (document.fullscreenElement ? document.exitFullscreen() : frameRef.current?.requestFullscreen())
  return (
    <div ref={frameRef} role="group" aria-label={label} className={FRAME}>
      <video
        {...video}
        ref={videoRef}
        loop
        muted
        playsInline
        preload="metadata"
        className={cn('block max-h-80 max-w-full', className)}
        onClick={toggle}
        onLoadedMetadata={({ currentTarget }) => setDuration(currentTarget.duration)}
        onLoadedData={onLoadedData}
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
      />
      <div className="flex items-center gap-2 px-2 py-1 text-sm text-muted tabular-nums">
        <CanvasToolButton icon={playing ? 'pause' : 'play'} label={playing ? 'Pause' : 'Play'} onClick={toggle} />
        <input
          type="range"
          className="min-w-0 flex-1"
          aria-label="Position in the video"
          aria-valuetext={`${clock(time)} of ${clock(duration)}`}
          min={0}
          max={duration}
          step={0.04}
          value={time}
          onChange={({ currentTarget }) => {
            // A paused video has no frame loop to copy its position, so the slider would spring
            // back without this.
            setTime(currentTarget.valueAsNumber)
            if (videoRef.current) videoRef.current.currentTime = currentTarget.valueAsNumber
          }}
        />
        <span>{`${clock(time)} / ${clock(duration)}`}</span>
        <CanvasToolButton icon="fit" label="Full screen" onClick={toggleWhole} />
      </div>
    </div>
  )
}
