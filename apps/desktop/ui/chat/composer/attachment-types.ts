/**
 * Tells a file's MIME type from its extension alone, without opening it; an extension missing from
 * the table gives application/octet-stream.
 */
const MIME_TYPES: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  svg: 'image/svg+xml',
  webp: 'image/webp',
  pdf: 'application/pdf',
  json: 'application/json',
  md: 'text/markdown',
  txt: 'text/plain',
  tsx: 'text/plain',
  ts: 'text/plain',
  kicad_pcb: 'text/plain',
  kicad_sch: 'text/plain',
  glb: 'model/gltf-binary',
  mp4: 'video/mp4',
  webm: 'video/webm',
}

export function mimeFromPath(path: string): string {
  // 'a/Photo.PNG' gives 'png'; with no dot, lastIndexOf returns -1 and the whole path is looked
  // up.
  const extension = path.slice(path.lastIndexOf('.') + 1).toLowerCase()
  // An own-key test, so that a file ending in '.constructor' doesn't pick up an inherited
  // property.
  return Object.hasOwn(MIME_TYPES, extension) ? MIME_TYPES[extension]! : 'application/octet-stream'
}
