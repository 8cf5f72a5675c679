import {
  appendFileSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { Listing } from './listing.ts'

const contents = async (listing: Listing) =>
  [...(await listing.read())].map(([path, { size, mtimeMs, ino }]) => `${path} ${size} ${mtimeMs} ${ino}`)

// Windows is looked at as a whole each time, lets nobody move a folder that is watched, and only administrators make links.
test.skipIf(process.platform === 'win32')(
  'a list knows of every change that was made before it is read again',
  async () => {
    const above = mkdtempSync(join(tmpdir(), 'orvenix-listing-'))
    const folder = join(above, 'Timer')
    const at = (path: string) => join(folder, path)
    const save = (path: string, text = 'new') => {
      mkdirSync(join(at(path), '..'), { recursive: true })
      writeFileSync(at(path), text)
    }
    for (const path of ['board.kicad_pcb', 'lib/a/one.txt', 'lib/a/two.txt', 'lib/b/one.txt', 'Timer/notes.md'])
      save(path)
    linkSync(at('board.kicad_pcb'), join(above, 'same.kicad_pcb'))
    const listing = new Listing(folder, () => {})
    onTestFinished(() => {
      listing.close()
      rmSync(above, { recursive: true })
    })

    const changes: Record<string, () => void> = {
      'a file is saved in place': () => appendFileSync(at('lib/a/one.txt'), 'more'),
      'a file is replaced': () => {
        save('lib/a/.new')
        renameSync(at('lib/a/.new'), at('lib/a/one.txt'))
      },
      'an old state is put back': () => utimesSync(at('lib/a/one.txt'), 1, 1),
      'folders are new': () => save('renders/schematic/page-1.svg'),
      'a folder has another name': () => renameSync(at('lib/a'), at('lib/c')),
      'something is saved there': () => appendFileSync(at('lib/c/two.txt'), 'more'),
      'another folder takes the place of one': () => {
        rmSync(at('lib/b'), { recursive: true })
        renameSync(at('lib/c'), at('lib/b'))
      },
      'and has a file of the same name saved': () => appendFileSync(at('lib/b/one.txt'), 'more'),
      'a folder becomes a file': () => {
        rmSync(at('renders'), { recursive: true })
        save('renders')
      },
      'a file is saved under another name, elsewhere': () => appendFileSync(join(above, 'same.kicad_pcb'), 'more'),
      'thousands of files at once': () => {
        for (let index = 0; index < 3000; index++) save(`many/${index % 7}/${index}`)
        rmSync(at('lib'), { recursive: true })
      },
      'the folder above has been exchanged': () => {
        renameSync(above, `${above}-old`)
        save('other.txt')
        rmSync(`${above}-old`, { recursive: true })
      },
      'the folder itself is made anew': () => {
        rmSync(folder, { recursive: true })
        save('other.txt', 'another')
      },
      'a link leads to a file': () => {
        save('.git/kept')
        symlinkSync('.git/kept', at('link'))
      },
      'which is saved where nobody watches': () => appendFileSync(at('.git/kept'), 'more'),
    }
    await listing.read()
    for (const [change, make] of Object.entries(changes)) {
      make()
      const now = await contents(listing)
      const anew = new Listing(folder, () => {})
      anew.close()
      expect([change, ...now]).toEqual([change, ...(await contents(anew))])
    }
  },
)
