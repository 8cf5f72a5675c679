/*
 * Checks which characters `escaped` replaces and which it leaves.
 */
import { expect, test } from 'vitest'
import { escaped } from './xml.ts'

// Lone halves of surrogate pairs become blanks, while whole pairs and joiners must come through.
test.each([
  ['marks of XML', `<a b="c">'&amp;'`, '&lt;a b=&quot;c&quot;&gt;&apos;&amp;amp;&apos;'],
  ['what XML forbids', 'a\0b\u001Fc\uFFFEd\uFFFFe\uD83Df\uDC69g', 'a b c d e f g'],
  ['white space', 'a\tb\r\nc', 'a\tb\r\nc'],
  ['an emoji with joiners', '👩\u200D🔧', '👩\u200D🔧'],
  ['a Persian name', 'علی\u200Cرضا', 'علی\u200Cرضا'],
])('%s', (_case, text, expected) => expect(escaped(text)).toBe(expected))
