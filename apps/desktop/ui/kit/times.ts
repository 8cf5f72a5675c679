// A date that can't be read gives an empty text: one damaged record must not keep a whole list from being shown.

const formatter = (options: Intl.DateTimeFormatOptions) => {
  let format: Intl.DateTimeFormat | undefined // made when it is needed: each takes milliseconds of the start
  return (time: string | number): string => {
    const date = new Date(time)
    return Number.isNaN(date.getTime()) ? '' : (format ??= new Intl.DateTimeFormat(undefined, options)).format(date)
  }
}

// A date is written in one of two ways everywhere, so that it is known at a glance: the day, or the day with its time.
export const dayText = formatter({ dateStyle: 'medium' })
export const dayAndTimeText = formatter({ dateStyle: 'medium', timeStyle: 'short' })
/** Where the day is plain. */
export const timeOfDayText = formatter({ timeStyle: 'short' })
/** For what may come several times a minute. */
export const exactTimeText = formatter({ timeStyle: 'medium' })
/** For a tooltip. */
export const fullTimeText = formatter({ dateStyle: 'full', timeStyle: 'medium' })

/** A length of time as "42s" or "3m 5s". */
export function elapsedText(milliseconds: number): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000))
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}
