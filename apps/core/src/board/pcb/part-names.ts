import type { BoardPart } from './scene.ts'

/**
 * Each part by a name that no other one has, as agents ask for it: mounting holes and marks often share a reference, and are
 * then called "REF** (1)", "REF** (2)", in the order of the file.
 */
export function partsByOwnName<Part extends Pick<BoardPart, 'ref'>>(parts: Part[]): Map<string, Part> {
  const alike = new Map<string, Part[]>()
  for (const part of parts) if (part.ref !== '') alike.set(part.ref, [...(alike.get(part.ref) ?? []), part])
  return new Map(
    [...alike].flatMap(([ref, all]) =>
      all.map((part, index): [string, Part] => [all.length > 1 ? `${ref} (${index + 1})` : ref, part]),
    ),
  )
}

/** The part of such a name. Fails with a sentence that says how to name one. */
export function partCalled<Part extends Pick<BoardPart, 'ref'>>(parts: Part[], name: string): Part {
  const found = partsByOwnName(parts).get(name)
  if (!found) throw new Error(notOne(name, parts.filter(({ ref }) => ref === name).length))
  return found
}

/** Why a name doesn't tell which part is meant. */
export const notOne = (name: string, count: number): string =>
  count === 0
    ? `This board has no part ${name}.`
    : `This board has ${count} parts called ${name}: say "${name} (1)" to "${name} (${count})". design_inspect tells where each of them is.`

/** The reference in such a name, and which of several parts with it is meant. */
export function numberedName(name: string): { ref: string; number: number } | undefined {
  const [, ref = '', number = ''] = /^(.+) \((\d+)\)$/.exec(name) ?? []
  return ref === '' ? undefined : { ref, number: Number(number) }
}
