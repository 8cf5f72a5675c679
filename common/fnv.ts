export const FNV_OFFSET_BASIS = 2166136261

/** The 32-bit FNV-1a hash over the text's UTF-16 units. Another basis gives a hash independent of the first. */
export function fnv1a(text: string, basis = FNV_OFFSET_BASIS): number {
  let hash = basis
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619)
  return hash >>> 0
}
