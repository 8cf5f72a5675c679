const LEAST_BETWEEN_CRASHES = 10_000 // ms

/** Decides whether to bring back what has crashed. Not what crashes again as soon as it is back: that would go on for ever. */
export class CrashPatience {
  /** Infinity while it is on its way back, however long that takes. */
  #backSince = -Infinity

  mayComeBack(): boolean {
    const patient = performance.now() - this.#backSince > LEAST_BETWEEN_CRASHES
    this.#backSince = Infinity
    return patient
  }

  isBack(): void {
    if (this.#backSince === Infinity) this.#backSince = performance.now()
  }
}
