import { type ZipEntry, zipPieces } from '@orvenix/common/zip'

addEventListener('message', ({ data }: MessageEvent<ZipEntry[]>) => {
  // In pieces: a whole archive would be in memory a second time.
  postMessage(new Blob(zipPieces(data, new Date()) as BlobPart[], { type: 'application/zip' }))
})
