import { messageOf } from '@orvenix/common/message-of'
import { decodeImage, type DecodeRequest } from './decode-image.ts'

addEventListener('message', ({ data }: MessageEvent<DecodeRequest>) => {
  decodeImage(data).then(
    (image) => postMessage({ image }, { transfer: [image.pixels.buffer, image.rgba.buffer] }),
    (error: unknown) => postMessage({ error: messageOf(error) }),
  )
})
