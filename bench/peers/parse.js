import sExpression from 's-expression'

/** @param {string} text */
export const readers = (text) => ({ 's-expression': () => sExpression(text) })
