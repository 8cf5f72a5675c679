import { sha256 } from '@orvenix/common/sha256'
import { lastingWorker } from './worker-requests.ts'

/** Browsers compute a digest before they do anything else: a file of 20 MB would hold up the page for 20 ms. */
const WORKER_SIZE = 1_000_000
const REMEMBERED_CHARACTERS = 32_000_000

const digestInWorker = lastingWorker<Blob, string>(
  () => new Worker(new URL('./digest-worker.ts', import.meta.url), { type: 'module' }),
)

const fileDigests = new WeakMap<Blob, Promise<string>>()
const textDigests = new Map<string, Promise<string>>()
let rememberedCharacters = 0

/** The file's SHA-256 digest in lower-case hexadecimal digits. Each file is read once, whoever asks. */
export function sha256Blob(file: Blob): Promise<string> {
  let digest = fileDigests.get(file)
  if (!digest) {
    digest = file.size > WORKER_SIZE ? digestInWorker(file) : file.arrayBuffer().then((b) => sha256(new Uint8Array(b)))
    fileDigests.set(file, digest)
    digest.catch(() => fileDigests.delete(file)) // reading may succeed the next time
  }
  return digest
}

/** The digest of the text's UTF-8 bytes. Several views ask for the drawing that they show: the latest texts are remembered. */
export function sha256Text(text: string): Promise<string> {
  let digest = textDigests.get(text)
  if (digest) forget(text)
  else digest = sha256Blob(new Blob([text]))
  textDigests.set(text, digest)
  rememberedCharacters += text.length
  for (const oldest of textDigests.keys()) {
    if (rememberedCharacters <= REMEMBERED_CHARACTERS) break
    forget(oldest)
  }
  digest.catch(() => forget(text))
  return digest
}

function forget(text: string) {
  if (textDigests.delete(text)) rememberedCharacters -= text.length
}
