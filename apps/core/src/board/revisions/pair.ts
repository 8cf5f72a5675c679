/** The same thing in two revisions. */
export interface Pair<Thing> {
  older: Thing
  newer: Thing
}

export const both = <Thing, Result>({ older, newer }: Pair<Thing>, of: (thing: Thing) => Result): Pair<Result> => ({
  older: of(older),
  newer: of(newer),
})
