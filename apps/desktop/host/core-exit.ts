const STDERR_RECENT_MS = 5_000
const MAX_REASON_DETAIL = 300

export const TRANSLOCATION_HINT =
  'Tallvine is running from a quarantined download location (macOS App Translocation). ' +
  'Move Tallvine.app to /Applications with Finder and relaunch.'

/** The last thing a program wrote to its standard error, which often says why it ended. */
export class StderrTail {
  #last = { text: '', at: 0 }

  add(text: string): void {
    if (text.trim()) this.#last = { text, at: Date.now() }
  }

  /** Null when the line is too old to explain an end that happened now. */
  lastRecent(): string | null {
    return Date.now() - this.#last.at <= STDERR_RECENT_MS ? this.#last.text : null
  }
}

/** Why the core service ended, as the user reads it. */
export function coreExitReason(code: number | null, signal: string | null, lastLine: string | null): string {
  const reason = `core exited (code ${code ?? signal ?? '?'})`
  const detail = stripLogPrefix(lastLine ?? '')
  if (!detail) return reason
  return `${reason}: ${detail.length > MAX_REASON_DETAIL ? `${detail.slice(0, MAX_REASON_DETAIL - 1)}…` : detail}`
}

function stripLogPrefix(line: string): string {
  return line.replace(/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d+)?Z\s+/, '').trim()
}

/** macOS runs a download that was never moved from a read-only copy, in which the core service may fail to start. */
export function isTranslocated(platform = process.platform, executable = process.execPath): boolean {
  return platform === 'darwin' && executable.includes('/AppTranslocation/')
}
