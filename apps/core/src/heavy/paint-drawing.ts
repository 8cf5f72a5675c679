import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { sha256 } from '@orvenix/common/node/sha256'
import { foreignEnvironment } from '../base/foreign-programs.ts'
import { LatestAnswers } from '../base/latest-answers.ts'

/** The build puts it beside the core service. */
const PROGRAM = fileURLToPath(new URL('./drawing-painter.js', import.meta.url))

/** In pixels, enough to read the references on a large screen. */
const LONGEST_SIDE = 1600
const MOST_BYTES = 64 * 2 ** 20

/** Who looks at what a page will show mostly publishes it next. */
const painted = new LatestAnswers<Buffer>(8)

/**
 * A saved SVG drawing as a PNG picture. It may come from anybody, so a program of its own paints it, and ends with it: here it
 * would hold up all reading of files meanwhile.
 */
export function paintDrawing(drawing: Buffer): Promise<Buffer> {
  const digest = sha256(drawing)
  return painted.get(digest) ?? painted.keep(digest, paintElsewhere(drawing))
}

async function paintElsewhere(drawing: Buffer): Promise<Buffer> {
  if (!existsSync(PROGRAM)) return paint(drawing) // started from its source, as in tests
  const options = { encoding: 'buffer', maxBuffer: MOST_BYTES, env: foreignEnvironment() } as const
  const run = promisify(execFile)(process.execPath, [PROGRAM], options)
  run.child.stdin?.on('error', () => {}) // it has ended already, and says why
  run.child.stdin?.end(drawing)
  return (await run).stdout
}

export async function paint(drawing: Buffer): Promise<Buffer> {
  const { default: sharp } = await import('sharp') // takes long to load
  return sharp(drawing, { unlimited: true })
    .resize({ width: LONGEST_SIDE, height: LONGEST_SIDE, fit: 'inside' })
    .png({ palette: true })
    .toBuffer()
}
