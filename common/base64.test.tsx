import { expect, test } from 'vitest'
import { isBase64 } from './base64.ts'

test('a browser finds the same texts to be Base64 as the pattern does', () => {
  const long = 'Az09+/'.repeat(30_000)
  const ends = ['', '=', 'Zg==', 'Zh==', 'Zm8=', 'Zm9v', 'Zg=', 'Z===', '====', 'Zm 9v===', 'Zm9v\nZm=', 'Zm9-', 'Zm9é']
  const texts = ends.flatMap((end) => [end, long + end, `${long.slice(0, 65_534)}==${end}`, `${long}    ${end}`])
  const pattern = (text: string) => text.length % 4 === 0 && /^[A-Za-z0-9+/]*={0,2}$/.test(text)
  expect(texts.map(isBase64)).toEqual(texts.map(pattern))
})
