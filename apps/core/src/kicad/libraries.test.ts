import { expect, test } from 'vitest'
import { Libraries } from './libraries.ts'

test('whoever looks for a symbol hears which list of libraries is damaged', async () => {
  const read = (file: string) => Promise.resolve(file === 'fp-lib-table' ? '(fp_lib_table\n<<<<<<< HEAD' : undefined)
  const libraries = new Libraries(read, { files: [], kicad: undefined, keptIn: '/nowhere' }, {})
  await expect(libraries.symbols('Device')).rejects.toThrow("fp-lib-table can't be read: ")
})
