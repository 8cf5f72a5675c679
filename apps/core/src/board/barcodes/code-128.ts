/** The widths of bars and gaps in turn for each value, beginning with a bar. */
const VALUES = `212222 222122 222221 121223 121322 131222 122213 122312 132212 221213 221312 231212 112232 122132 122231
  113222 123122 123221 223211 221132 221231 213212 223112 312131 311222 321122 321221 312212 322112 322211 212123 212321
  232121 111323 131123 131321 112313 132113 132311 211313 231113 231311 112133 112331 132131 113123 113321 133121 313121
  211331 231131 213113 213311 213131 311123 311321 331121 312113 312311 332111 314111 221411 431111 111224 111422 121124
  121421 141122 141221 112214 112412 122114 122411 142112 142211 241211 221114 413111 241112 134111 111242 121142 121241
  114212 124112 124211 411212 421112 421211 212141 214121 412121 111143 111341 131141 114113 114311 411113 411311 113141
  114131 311141 411131 211412 211214 211232 2331112`.split(/\s+/)
const [PAIRS, LETTERS, START_LETTERS, START_PAIRS, STOP] = [99, 100, 104, 105, 106]

/** The widths of bars and gaps in turn; undefined for a text with other than plain letters. */
export function code128(text: string): number[] | undefined {
  if (!/^[ -~]+$/.test(text)) return undefined
  const values: number[] = []
  let inPairs: boolean | undefined
  const turnTo = (pairs: boolean) => {
    if (inPairs === undefined) values.push(pairs ? START_PAIRS : START_LETTERS)
    else if (inPairs !== pairs) values.push(pairs ? PAIRS : LETTERS)
    inPairs = pairs
  }
  // Two digits take the room of one letter, which pays where enough of them stand in a row.
  for (const run of text.match(/^\d\d$|^\d{4,}|\d{4,}$|\d{6,}|\D+|\d/g) ?? []) {
    const isPaired = /^\d\d/.test(run)
    // An odd one stands beside the letters.
    const single = isPaired ? run.length % 2 : run.length
    const [from, to] = inPairs === undefined && isPaired ? [0, run.length - single] : [single, run.length]
    const writeLetters = (letters: string) => {
      if (letters) turnTo(false)
      for (const letter of letters) values.push(letter.charCodeAt(0) - 32)
    }
    writeLetters(run.slice(0, from))
    if (from < to) turnTo(true)
    for (let at = from; at < to; at += 2) values.push(Number(run.slice(at, at + 2)))
    writeLetters(run.slice(to))
  }
  const sum = values.reduce((total, value, index) => total + value * Math.max(1, index), 0)
  return [...values, sum % 103, STOP].flatMap((value) => VALUES[value]!.split('').map(Number))
}
