/** Where something lies, as far as arrow keys need to know. */
type Place = Pick<DOMRect, 'left' | 'top'>

/** The card to which a key leads in a grid; undefined for other keys, and at the grid's edge. */
export function cardDestination(places: readonly Place[], from: number, key: string): number | undefined {
  const here = places[from]
  if (!here) return undefined
  if (key === 'Home') return 0
  if (key === 'End') return places.length - 1
  if (key === 'ArrowLeft') return from > 0 ? from - 1 : undefined
  if (key === 'ArrowRight') return from < places.length - 1 ? from + 1 : undefined
  if (key !== 'ArrowUp' && key !== 'ArrowDown') return undefined

  const step = key === 'ArrowDown' ? 1 : -1
  let next = from
  while (places[next]?.top === here.top) next += step
  const row = places[next]?.top
  if (row === undefined) return undefined
  const distance = (index: number) =>
    places[index]!.top === row ? Math.abs(places[index]!.left - here.left) : Infinity
  return places.reduce((best, _, index) => (distance(index) < distance(best) ? index : best), next)
}
