/** Union-find: what is joined, found by following each member to the one that stands for all. */
export class Groups<Member> {
  readonly #parents = new Map<Member, Member>()

  find(member: Member): Member {
    let top = member
    for (let next = this.#parents.get(top); next !== undefined; next = this.#parents.get(top)) top = next
    // Shortens the way for the next search.
    for (let at = member; at !== top;) {
      const next = this.#parents.get(at) as Member
      this.#parents.set(at, top)
      at = next
    }
    return top
  }

  join(a: Member, b: Member): void {
    const [topA, topB] = [this.find(a), this.find(b)]
    if (topA !== topB) this.#parents.set(topA, topB)
  }
}
