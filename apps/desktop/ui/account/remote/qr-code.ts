import { encode } from 'uqr'

/** Readers find the code by the light modules around it. */
const QUIET = 4

interface QrMatrix {
  /** Modules a side. */
  size: number
  /** Row by row; true is dark. */
  modules: boolean[][]
}

export function qrMatrix(text: string): QrMatrix {
  const { size, data } = encode([...new TextEncoder().encode(text)], { ecc: 'M', border: 0 })
  return { size, modules: data }
}

/** The code as markup that holds nothing of the text itself. */
export function qrSvg(text: string): string {
  const { size, modules } = qrMatrix(text)
  const box = size + 2 * QUIET
  const dark = modules.flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x + QUIET} ${y + QUIET}h1v1h-1z` : '')))
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${box} ${box}" width="100%" shape-rendering="crispEdges" role="img" aria-label="Pairing QR code">`,
    `<rect width="${box}" height="${box}" fill="#fff"/>`,
    `<path d="${dark.join('')}" fill="#000"/>`,
    '</svg>',
  ].join('')
}
