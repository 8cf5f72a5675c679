/** What a caller is told when the core service declines a request: a sentence, with a code where the page tells cases apart. */
export class Refusal extends Error {
  readonly status: number
  readonly code: string

  constructor(status: number, code: string, message: string) {
    super(message)
    this.status = status
    this.code = code
  }
}

export const localOnly = () => new Refusal(403, 'local_only', 'This can be done at the computer itself only.')

/** Something else has to be done first. The page tells the user of most other statuses in words of its own. */
export const notYet = (code: string, message: string) => new Refusal(424, code, message)
