/** A length as it is read: no more than two decimals, and only those that say something. */
export const mm = (length: number): string => String(Number(length.toFixed(2)))
