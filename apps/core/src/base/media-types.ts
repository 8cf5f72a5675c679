/**
 * Maps a path's extension to a media type through a fixed table, with a general binary type for
 * the rest.
 */
const TYPES: Record<string, string> = {
  svg: 'image/svg+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  mp4: 'video/mp4',
  webm: 'video/webm',
  pdf: 'application/pdf',
  json: 'application/json',
  zip: 'application/zip',
  glb: 'model/gltf-binary',
  stl: 'model/stl',
  step: 'model/step',
  stp: 'model/step',
  md: 'text/markdown; charset=utf-8',
  txt: 'text/plain; charset=utf-8',
  csv: 'text/csv; charset=utf-8',
}

/** The media type by which the page shows a file. */
export function mediaType(path: string): string {
  // "a/B.PNG" gives "png". Without a dot, lastIndexOf gives -1, so the whole path is looked up.
  return TYPES[path.slice(path.lastIndexOf('.') + 1).toLowerCase()] ?? 'application/octet-stream'
}
