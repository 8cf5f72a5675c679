/*
 * Checks the checksum, the exact bytes of an archive, its time fields and the way back from
 * archive to entry. Archives are made by buildZip and read by storedEntry or directly at known
 * offsets.
 */
import { expect, test } from 'vitest'
import { buildZip, crc32, storedEntry } from './zip.ts'

const bytes = (text: string) => new TextEncoder().encode(text)

test.each([
  ['', 0],
  ['a', 0xe8b7be43],
  ['123456789', 0xcbf43926],
  ['The quick brown fox jumps over the lazy dog', 0x414fa339],
])('the published checksum of "%s", wherever its bytes lie in memory', (text, checksum) => {
  // crc32 reads words from multiples of four in memory, so each offset splits the text
  // differently: at 1, the 43 bytes fall into 3 single ones, two steps of 16 and a rest of 8.
  for (let offset = 0; offset < 4; offset++) {
    const memory = new Uint8Array(offset + text.length)
    memory.set(bytes(text), offset)
    expect(crc32(memory.subarray(offset))).toBe(checksum)
  }
})

test('an archive byte for byte, as common unpacking programs accept it', () => {
  const archive = buildZip([
    { name: 'gerbers/Ω.txt', data: bytes('copper') },
    { name: '', data: bytes('') },
  ])
  // The first entry takes 30 + 14 + 6 = 50 bytes, hence 0x32 as the second one's place. The
  // directory begins at 50 + 30 = 80 (0x50) and is 46 + 14 + 46 = 106 (0x6a) long.
  const expected = [
    '504b0304 1400 0008 0000 00000000 f57b8fbd 06000000 06000000 0e00 0000 676572626572732fcea92e747874 636f70706572',
    '504b0304 1400 0008 0000 00000000 00000000 00000000 00000000 0000 0000',
    '504b0102 1400 1400 0008 0000 00000000 f57b8fbd 06000000 06000000 0e00 0000 0000 0000 0000 00000000 00000000',
    '676572626572732fcea92e747874',
    '504b0102 1400 1400 0008 0000 00000000 00000000 00000000 00000000 0000 0000 0000 0000 0000 00000000 32000000',
    '504b0506 0000 0000 0200 0200 6a000000 50000000 0000',
  ]
  expect(Buffer.from(archive).toString('hex')).toBe(expected.join('').replaceAll(' ', ''))
})

test('entries bear the time that they are given, as the clock on the wall shows it', () => {
  const archive = buildZip([{ name: 'a', data: bytes('') }], new Date(2027, 0, 2, 13, 45, 58))
  // Seconds are halved, 58 to 29, and years count from 1980, 2027 giving 47.
  const [time, date] = [0b01101_101101_11101, 0b0101111_0001_00010]
  const view = new DataView(archive.buffer)
  // The time stands at byte 10 of the local header and at byte 12 of the directory's, which
  // follows 30 + 1 bytes.
  for (const start of [10, 31 + 12]) {
    expect([view.getUint16(start, true), view.getUint16(start + 2, true)]).toEqual([time, date])
  }
})

test('an entry comes out of an archive as it went in, or not at all', () => {
  const archive = buildZip([
    { name: 'a', data: bytes('') },
    { name: 'Ω.txt', data: bytes('copper') },
    { name: 'packed', data: bytes('aaaa'), deflated: bytes('a') },
  ])
  const textOf = (name: string, from = archive) => {
    const data = storedEntry(from, name)
    return data && new TextDecoder().decode(data)
  }
  expect([textOf('a'), textOf('Ω.txt'), textOf('b')]).toEqual(['', 'copper', undefined])

  const place = Buffer.from(archive).indexOf('copper')
  // In turn these lack the last byte, have their offsets shifted by nine, fail the checksum, or
  // are empty. `with` makes a copy, so `archive` stays whole for the last check.
  const spoiled = [archive.subarray(0, -1), archive.subarray(9), archive.with(place, 0), new Uint8Array()]
  for (const broken of spoiled) expect(() => textOf('Ω.txt', broken)).toThrow('damaged')
  expect(() => textOf('packed')).toThrow('packed by another program')
})
