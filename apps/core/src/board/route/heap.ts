/** Numbers that come out in the order of their priorities, the lowest first. */
export class Heap {
  #values = new Int32Array(1024)
  #priorities = new Float64Array(1024)
  #size = 0

  get isEmpty(): boolean {
    return this.#size === 0
  }

  clear(): void {
    this.#size = 0
  }

  push(value: number, priority: number): void {
    if (this.#size === this.#values.length) this.#grow()
    let at = this.#size++
    while (at > 0) {
      const parent = (at - 1) >> 1
      if ((this.#priorities[parent] as number) <= priority) break
      this.#set(at, this.#values[parent] as number, this.#priorities[parent] as number)
      at = parent
    }
    this.#set(at, value, priority)
  }

  /** Takes out the first value. The heap may not be empty. */
  pop(): number {
    const first = this.#values[0] as number
    const last = --this.#size
    const [value, priority] = [this.#values[last] as number, this.#priorities[last] as number]
    let at = 0
    for (;;) {
      let child = 2 * at + 1
      if (child >= last) break
      if (child + 1 < last && (this.#priorities[child + 1] as number) < (this.#priorities[child] as number)) child++
      if ((this.#priorities[child] as number) >= priority) break
      this.#set(at, this.#values[child] as number, this.#priorities[child] as number)
      at = child
    }
    this.#set(at, value, priority)
    return first
  }

  #set(at: number, value: number, priority: number) {
    this.#values[at] = value
    this.#priorities[at] = priority
  }

  #grow() {
    const [values, priorities] = [this.#values, this.#priorities]
    this.#values = new Int32Array(values.length * 2)
    this.#priorities = new Float64Array(values.length * 2)
    this.#values.set(values)
    this.#priorities.set(priorities)
  }
}
