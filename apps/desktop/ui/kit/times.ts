// A date that can't be read gives an empty text: one damaged record must not keep a whole list from being shown.

const formatter = (options: Intl.DateTimeFormatOptions) => {
  let format: Intl.DateTimeFormat | undefined // made when it is needed: each takes milliseconds of the start
  return (time: string): string => {
    const date = new Date(time)
    return Number.isNaN(date.getTime()) ? '' : (format ??= new Intl.DateTimeFormat(undefined, options)).format(date)
  }
}

export const dayText = formatter({ dateStyle: 'medium' })
export const longDayText = formatter({ dateStyle: 'long' })
export const timeOfDayText = formatter({ hour: 'numeric', minute: '2-digit' })
export const dayAndTimeText = formatter({ month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' })
/** With the year, for what may be old. */
export const dateTimeText = formatter({
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})
/** For a sentence, with the month's name. */
export const dayAndTimeWithYearText = formatter({ dateStyle: 'medium', timeStyle: 'short' })
export const fullTimeText = formatter({ dateStyle: 'full', timeStyle: 'medium' })

/** A length of time as "42s" or "3m 5s". */
export function elapsedText(milliseconds: number): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000))
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}
