import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { PCB_PATH } from '@orvenix/model/project-files'
import { harmlessCsv } from '../board/csv.ts'
import type { MadeFile } from '../board/fabrication/made-file.ts'
import { type KicadFolder, readMade } from './run.ts'

const SIDES = ['Paste', 'SilkS', 'Mask'].flatMap((layer) => [`F.${layer}`, `B.${layer}`])

/** The layers that a board is made from. Those in the board's own plot settings may lack its outline. */
export async function kicadGerbers(at: KicadFolder, copper: string[]): Promise<{ files: MadeFile[]; notes: string[] }> {
  let printed = ''
  const heard: KicadFolder = { ...at, run: async (...call) => (printed = await at.run(...call)) }
  const layers = [...copper, ...SIDES, OUTLINE_LAYER].join(',')
  return {
    files: await folderOf(heard, ['gerbers', '--no-protel-ext', '--layers', layers], copper.length + 1),
    notes: otherFonts(printed),
  }
}

/** Texts come out in other letters, and so in another size, where the designer's font isn't installed. */
export function otherFonts(printed: string): string[] {
  const found = [...printed.matchAll(/Font '(.+?)' not found; substituting '(.+?)'/g)]
  return [
    ...new Set(found.map(([, font, other]) => `KiCad has not found the font “${font}” and writes in “${other}”.`)),
  ]
}

export const kicadDrillFiles = (at: KicadFolder): Promise<MadeFile[]> =>
  folderOf(at, ['drill', '--format', 'excellon', '--excellon-separate-th'])

export async function kicadPositions(at: KicadFolder): Promise<string> {
  const file = join(at.out, 'positions.csv')
  await at.run(['pcb', 'export', 'pos', '--format', 'csv', '--units', 'mm', '-o', file, join(at.folder, PCB_PATH)])
  return harmlessCsv((await readMade(file)).toString())
}

export async function kicadDrawings(at: KicadFolder, layers: string[]): Promise<MadeFile[]> {
  const command = (chosen: string[]) => ['dxf', '--layers', chosen.join(','), '--output-units', 'mm']
  // Large boards take many seconds to read, so it should happen only once. KiCad 8 makes one file at a time.
  if (at.major >= 9) return folderOf(at, [...command(layers), '--mode-multi'])
  const made: MadeFile[] = []
  for (const layer of layers) {
    const name = `board-${layer.replace('.', '_')}.dxf`
    await at.run(['pcb', 'export', ...command([layer]), '-o', join(at.out, name), join(at.folder, PCB_PATH)])
    made.push({ name, data: await readMade(join(at.out, name)) })
  }
  return made
}

/** All that KiCad has written: no less than these. Its names can hold the designer's names of layers. */
async function folderOf(at: KicadFolder, command: string[], fewest = 1): Promise<MadeFile[]> {
  const folder = join(at.out, command[0] ?? '')
  await at.run(['pcb', 'export', ...command, '-o', `${folder}/`, join(at.folder, PCB_PATH)])
  const names = (await readdir(folder).catch((): string[] => [])).toSorted()
  if (names.length < fewest) throw new Error(`KiCad has written ${names.length} of at least ${fewest} files.`)
  return Promise.all(names.map(async (name) => ({ name, data: await readMade(join(folder, name)) })))
}
