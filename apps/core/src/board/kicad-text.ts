import { parse, serialize } from '@orvenix/common/kicad/tree'

/** The text with one list on each line, but the corners of a shape beside each other. */
export const kicadText = (text: string): string => `${serialize(parse(text)).replaceAll(/\n +\(xy /g, ' (xy ')}\n`
