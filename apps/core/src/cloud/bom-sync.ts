import type { BomLine, ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import { type BomSyncSummary, Cart, CartItem } from '@orvenix/model/shopping'
import * as z from 'zod'

/** Boards are ordered in at least so many. */
export const BOARDS = 5
/** Whoever makes boards has no motors and screws. */
const BY_HAND = 'builtin:manual'
/** As many as one item names. */
const MOST_REFS = 500

/** An item that stands for a line of the parts list remembers that line as it was last read. */
const SavedItem = CartItem.extend({
  needed: z
    .object({
      lineId: z.string().optional(),
      refs: z.array(z.string()),
      value: z.string(),
      footprint: z.string().optional(),
      mpn: z.string().optional(),
      sku: z.string().optional(),
      quantity: z.int(),
      /** The item that was ordered before more was needed than that. */
      besides: z.string().optional(),
    })
    .optional(),
})
export type SavedItem = z.infer<typeof SavedItem>

/** A shopping list as the cloud keeps it. */
export const SavedCart = Cart.extend({ items: z.array(SavedItem) })
export type SavedCart = z.infer<typeof SavedCart>

/**
 * Takes a parts list into a shopping list. Items whose part is still needed keep their supplier, status and notes, and what
 * somebody has added to their quantity or taken from it. What is ordered stays as it was ordered: an item of its own stands
 * for what is needed besides. Those that are no longer needed go, unless they are ordered already or the parts list may lack
 * some: `isPartial`. Those that this copy of the design has never `known` stay, too: a colleague's is newer.
 */
export function withPartsList(
  cart: SavedCart,
  { lines, manifestSha256, coverage }: Pick<ProjectBomSnapshot, 'lines' | 'manifestSha256' | 'coverage'>,
  { isPartial, known, board, newId }: { isPartial: boolean; known: Set<string>; board: string; newId: () => string },
): { cart: SavedCart; known: string[]; summary: BomSyncSummary } {
  const byId = new Map(cart.items.map((item) => [item.id, item]))
  const firstOf = (item: SavedItem) => byId.get(item.needed?.besides ?? '') ?? item
  const free = new Set(cart.items.filter((item) => item.needed && firstOf(item) === item))
  const found = new Map<SavedItem, BomLine>()
  const matched = new Map<BomLine, SavedItem>()
  // All that are just the same first, so that none of them is taken for another.
  for (const { keyOf, isSame } of [SAME_LINE, SAME_PART]) {
    const byKey = new Map<string, SavedItem[]>()
    for (const item of free) {
      const key = keyOf(item.needed!)
      byKey.set(key, [...(byKey.get(key) ?? []), item])
    }
    for (const line of lines) {
      if (matched.has(line)) continue
      const needed = neededBy(line)
      const item = byKey.get(keyOf(needed))?.find((one) => free.has(one) && isSame(one.needed!, needed))
      if (!item) continue
      free.delete(item)
      found.set(item, line)
      matched.set(line, item)
    }
  }
  const isOwn = (item: SavedItem) => known.has(item.id) || !free.has(firstOf(item))
  const kept = cart.items.filter(
    (item) => !free.has(firstOf(item)) || isPartial || item.status !== 'needed' || !known.has(item.id),
  )
  const added = lines.filter((line) => !matched.has(line)).map((line) => newItem(line, cart, newId()))
  const hasBoard = manifestSha256 !== null || cart.items.some(({ kind }) => kind === 'pcb')
  const pcbAdded = !hasBoard && coverage.some(({ status }) => status !== 'missing')
  const pcb: SavedItem[] = pcbAdded
    ? [
        {
          id: newId(),
          kind: 'pcb',
          description: board,
          quantity: BOARDS,
          destinationId: cart.fabDestinationId,
          status: 'needed',
        },
      ]
    : []
  const together = new Map<SavedItem, SavedItem[]>()
  for (const item of kept) together.set(firstOf(item), [...(together.get(firstOf(item)) ?? []), item])
  const items = kept.flatMap((item) => {
    const line = found.get(firstOf(item))
    if (!line) return item
    return item === firstOf(item) ? dividedAmong(together.get(item)!, line, newId) : []
  })
  const now = new Set(items.map(({ id }) => id))
  const all = [...pcb, ...items, ...added]
  return {
    cart: { ...cart, items: all },
    known: all.filter((item) => item.needed && isOwn(item)).map(({ id }) => id),
    summary: {
      parts: lines.length,
      added: added.length + items.filter(({ id }) => !byId.has(id)).length,
      removed: cart.items.filter(({ id }) => !now.has(id)).length,
      matched: matched.size,
      pcbAdded,
    },
  }
}

type Needed = NonNullable<SavedItem['needed']>

const neededBy = ({ lineId, refs, name, footprint, mpn, sku, qty }: BomLine): Needed => ({
  ...(lineId && { lineId }),
  refs: refs.slice(0, MOST_REFS),
  value: name,
  ...(footprint && { footprint }),
  ...(mpn && { mpn }),
  ...(sku && { sku }),
  quantity: qty,
})

interface Sameness {
  /** The same for all that may be the same: comparing thousands of lines with each other takes seconds. */
  keyOf: (needed: Needed) => string
  isSame: (a: Needed, b: Needed) => boolean
}

const SAME_LINE: Sameness = {
  keyOf: ({ lineId, value, footprint, mpn, sku }) => JSON.stringify(lineId ? [lineId] : [value, footprint, mpn, sku]),
  isSame: () => true,
}

/** Somebody has only written down where the part can be got. */
const SAME_PART: Sameness = {
  keyOf: ({ lineId, value, footprint }) => JSON.stringify(lineId ? [lineId] : [value, footprint]),
  isSame: (a, b) => (!a.mpn || !b.mpn || a.mpn === b.mpn) && a.refs.some((ref) => b.refs.includes(ref)),
}

function newItem(line: BomLine, { fabDestinationId }: SavedCart, id: string): SavedItem {
  const { supplier, qty, lineId } = line
  return {
    id,
    kind: lineId ? 'other' : 'part',
    ...described(line),
    quantity: qty,
    destinationId: supplier ? `builtin:${supplier}` : lineId ? BY_HAND : fabDestinationId,
    status: 'needed',
    needed: neededBy(line),
  }
}

/** Divides what a line needs among its items, the first one first. What is left becomes an item of its own. */
function dividedAmong(items: SavedItem[], line: BomLine, newId: () => string): SavedItem[] {
  const first = items[0]!
  const open = items.filter(({ status }) => status === 'needed')
  const ordered = items.filter((item) => !open.includes(item))
  // Spare ones may be among them, and what somebody has in a drawer isn't ordered.
  const covered = ordered.map(({ quantity, needed }) => Math.max(quantity, needed!.quantity))
  let rest = Math.max(0, line.qty - covered.reduce((sum, quantity) => sum + quantity, 0))
  const next = items.flatMap((item) => {
    if (item.status !== 'needed') return stillNeeded(item, line, item.needed!.quantity)
    const share = item === open.at(-1) ? rest : Math.min(rest, item.needed!.quantity)
    rest -= share
    return share > 0 || item === first ? stillNeeded(item, line, share) : []
  })
  if (rest === 0) return next
  const { destinationId, kind } = first
  const needed = { ...neededBy(line), quantity: rest, besides: first.id }
  return [...next, { id: newId(), kind, ...described(line), quantity: rest, destinationId, status: 'needed', needed }]
}

const stillNeeded = (item: SavedItem, line: BomLine, quantity: number): SavedItem => {
  const { besides } = item.needed ?? {}
  const needed = { ...neededBy(line), quantity, ...(besides && { besides }) }
  const { sku, mpn, manufacturer, ...shown } = described(line)
  /** Somebody has chosen another one than the design. */
  const isChosen = (field: 'mpn' | 'sku') => item[field] && item[field] !== item.needed?.[field]
  return {
    ...item,
    ...shown,
    ...(!isChosen('mpn') && { mpn, manufacturer }),
    ...(!isChosen('sku') && { sku }),
    quantity: Math.max(0, item.quantity + quantity - (item.needed?.quantity ?? quantity)),
    needed,
  }
}

/** A part as the list shows it, in texts that aren't longer than it takes. */
function described({ lineId, refs, name, footprint, manufacturer, mpn, sku }: BomLine) {
  const text = (value: string | undefined, most = 200) => value && value.slice(0, most)
  return {
    ...(lineId ? { description: text(name, 2000) } : { value: text(name) }),
    footprint: text(footprint, 300),
    refs: refs.slice(0, MOST_REFS),
    manufacturer: text(manufacturer),
    mpn: text(mpn),
    sku: text(sku),
  }
}
