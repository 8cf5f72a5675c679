/** A length, an angle or a score with two decimals at most. */
export const fmt = (value: number): string => String(Number(value.toFixed(2)))

export const sizeText = ({ w, h }: { w: number; h: number }): string => `${fmt(w)} × ${fmt(h)} mm`

/** "1 part", "3 parts". */
export const counted = (count: number, one: string, many = `${one}s`): string => `${count} ${count === 1 ? one : many}`
