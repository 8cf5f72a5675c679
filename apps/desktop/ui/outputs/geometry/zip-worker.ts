import { buildZip, type ZipEntry } from '@orvenix/common/zip'

addEventListener('message', ({ data }: MessageEvent<ZipEntry[]>) => {
  postMessage(new Blob([buildZip(data)], { type: 'application/zip' }))
})
