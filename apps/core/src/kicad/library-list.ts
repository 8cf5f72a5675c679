import { readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { replaceFile } from '@orvenix/common/node/json-file'
import { sha256 } from '@orvenix/common/node/sha256'
import type { LibraryEntry } from '../board/circuit/parts/find-parts.ts'
import { logError } from '../base/log-error.ts'

/** Changes when a list made before no longer holds what the reader below finds. */
const FORMAT = 1

const lists = new Map<string, Promise<LibraryEntry[]>>()

/** What a folder of KiCad's holds. It changes when KiCad does, so each is listed once. */
export function listed(folder: string, kind: 'symbols' | 'footprints', keptIn: string): Promise<LibraryEntry[]> {
  const found = lists.get(folder) ?? (kind === 'symbols' ? symbolEntries(folder, keptIn) : footprintEntries(folder))
  lists.set(folder, found)
  // KiCad may only now be installed or updated.
  const forget = () => lists.delete(folder)
  found.then(({ length }) => length > 0 || forget(), forget)
  return found
}

/** Reading 200 MB of symbols keeps a busy computer for half a minute, so their list is kept until KiCad is updated. */
async function symbolEntries(folder: string, keptIn: string): Promise<LibraryEntry[]> {
  const files = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith('.kicad_sym'))
  if (files.length === 0) return []
  const stats = await Promise.all(files.map((file) => stat(join(folder, file))))
  const stamp = sha256(JSON.stringify([FORMAT, files, stats.map(({ size, mtimeMs }) => [size, mtimeMs])]))
  const list = join(keptIn, `symbols-${sha256(folder).slice(0, 16)}.json`)
  const kept = await readFile(list, 'utf8').then(JSON.parse, () => undefined) // not there yet, or cut off
  if (kept?.stamp === stamp) return kept.entries as LibraryEntry[]
  const entries: LibraryEntry[] = []
  for (const file of files) {
    const found = symbolsIn(file.slice(0, -'.kicad_sym'.length), await readFile(join(folder, file), 'utf8'))
    // As copies: a piece of a text keeps all of it in memory, here hundreds of megabytes.
    entries.push(...(JSON.parse(JSON.stringify(found)) as LibraryEntry[]))
  }
  try {
    replaceFile(list, JSON.stringify({ stamp, entries }))
  } catch (error) {
    logError(error) // on a full disk, the next search takes as long
  }
  return entries
}

export function symbolsIn(library: string, text: string): LibraryEntry[] {
  return text
    .split(/\n(?: {2}|\t)\(symbol /)
    .slice(1)
    .map((symbol): LibraryEntry => {
      const [, name = ''] = /^"([^"]+)"/.exec(symbol) ?? []
      const field = (key: string) => new RegExp(`\\(property "${key}" "([^"]*)"`).exec(symbol)?.[1] ?? ''
      const about = [field('(?:ki_description|Description)'), field('ki_keywords')].filter(Boolean).join(' · ')
      const footprint = field('Footprint')
      return { kind: 'symbol', id: `${library}:${name}`, about, ...(footprint && { footprint }) }
    })
}

async function footprintEntries(folder: string): Promise<LibraryEntry[]> {
  const libraries = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith('.pretty'))
  const found = libraries.map(async (library) =>
    footprintsIn(library.slice(0, -'.pretty'.length), await readdir(join(folder, library)).catch(() => [])),
  )
  return (await Promise.all(found)).flat()
}

export const footprintsIn = (library: string, files: string[]): LibraryEntry[] =>
  files.flatMap((file) =>
    file.endsWith('.kicad_mod')
      ? [{ kind: 'footprint', id: `${library}:${file.slice(0, -'.kicad_mod'.length)}`, about: '' }]
      : [],
  )
