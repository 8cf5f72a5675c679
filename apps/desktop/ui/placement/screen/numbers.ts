/** A length, an angle or a score with two decimals at most. */
export const fmt = (value: number): string => String(Number(value.toFixed(2)))

export const sizeText = ({ w, h }: { w: number; h: number }): string => `${fmt(w)} × ${fmt(h)} mm`
