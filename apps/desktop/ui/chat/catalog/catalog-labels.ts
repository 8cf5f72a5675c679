import type { OpenCatalogEntry } from '@orvenix/model/catalog'

/** Up to two letters that stand for a project without a picture. */
export function catalogInitials(name: string): string {
  const [first, second] = name
    .split(/[\s/_-]+/)
    .map((word) => word.replaceAll(/[^a-z0-9]/gi, ''))
    .filter(Boolean)
  if (!first) return '?'
  return (second ? first.charAt(0) + second.charAt(0) : first.slice(0, 2)).toUpperCase()
}

export const catalogOwnerLabel = ({ source, ownerSlug, slug }: OpenCatalogEntry): string =>
  `${source?.owner ?? ownerSlug} / ${slug}`
