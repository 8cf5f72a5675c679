import { haystack, OFFBOARD_CATALOG, type OffboardCatalogPart, type OffboardKind } from '@orvenix/model/offboard-parts'

/** The parts of the library that hold the text as it stands, in the library's order. */
export function searchOffboardCatalog(
  query: string,
  { kind, limit = 20 }: { kind?: OffboardKind; limit?: number } = {},
): OffboardCatalogPart[] {
  const text = query.trim().toLowerCase()
  return OFFBOARD_CATALOG.filter((part) => (!kind || part.kind === kind) && haystack(part).includes(text)).slice(
    0,
    limit,
  )
}
