/**
 * What was found out lately, by what it depends on. Whoever asks while an answer is still being found shares it: so its
 * finding must go on when one of them gives up. A failure isn't kept.
 */
export class LatestAnswers<Answer> {
  readonly #most: number
  /** The one asked for last stands last. */
  readonly #known = new Map<string, Promise<Answer>>()

  constructor(most: number) {
    this.#most = most
  }

  get(key: string): Promise<Answer> | undefined {
    const answer = this.#known.get(key)
    if (answer) this.#put(key, answer)
    return answer
  }

  keep(key: string, answer: Promise<Answer>): Promise<Answer> {
    this.#put(key, answer)
    answer.catch(() => this.#known.delete(key))
    const [oldest] = this.#known.keys()
    if (this.#known.size > this.#most && oldest !== undefined) this.#known.delete(oldest)
    return answer
  }

  #put(key: string, answer: Promise<Answer>): void {
    this.#known.delete(key)
    this.#known.set(key, answer)
  }
}
