import { buffer } from 'node:stream/consumers'
import { paint } from './paint-drawing.ts'

/** A small drawing can take for ever, and nothing else ends the painting of one. */
const MOST_SECONDS = 30
setTimeout(() => process.kill(process.pid, 'SIGKILL'), MOST_SECONDS * 1000).unref()

process.stdout.write(await paint(await buffer(process.stdin)))
