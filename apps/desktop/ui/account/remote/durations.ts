const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** A length of time as "<1m", "12m", "1h 30m" or "3d". */
export function durationLabel(milliseconds: number): string {
  if (milliseconds < MINUTE) return '<1m'
  if (milliseconds < HOUR) return `${Math.floor(milliseconds / MINUTE)}m`
  if (milliseconds >= DAY) return `${Math.floor(milliseconds / DAY)}d`
  const minutes = Math.floor(milliseconds / MINUTE) % 60
  return `${Math.floor(milliseconds / HOUR)}h${minutes ? ` ${minutes}m` : ''}`
}

/** How long ago something was; clocks of two computers may differ, so what is to come is "just now". */
export function relative(time: string | null | undefined, now = Date.now()): string {
  if (!time) return 'never'
  const age = now - Date.parse(time)
  if (age < MINUTE) return 'just now'
  if (age < HOUR) return `${Math.floor(age / MINUTE)}m ago`
  return age < DAY ? `${Math.floor(age / HOUR)}h ago` : `${Math.floor(age / DAY)}d ago`
}
