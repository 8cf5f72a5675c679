import { messageOf } from '@orvenix/common/message-of'
import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import { decodeImage, type DecodedImage, type DecodeRequest } from './decode-image.ts'

/** `copy` is there to be handed on to another worker: the page would stand still while it made one. */
export type DecodeReply = (DecodedImage & { copy: ArtGrayImage }) | { error: string }

addEventListener('message', ({ data }: MessageEvent<DecodeRequest>) => {
  const reply = (answer: DecodeReply, transfer: Transferable[] = []) => postMessage(answer, { transfer })
  decodeImage(data).then(
    ({ image, shown }) => {
      const copy = structuredClone(image)
      const buffers = [image, copy].flatMap(({ pixels, rgba }) => [pixels.buffer, rgba.buffer])
      reply({ image, shown, copy }, buffers)
    },
    (error: unknown) => reply({ error: messageOf(error) }),
  )
})
