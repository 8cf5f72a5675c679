// Four orders that look alike and are not: each list keeps the one that its users know.

/** Part references and versions, the same on every computer: R2 before R10; letter case and accents don't count. */
export const compareReferences = new Intl.Collator('en', { numeric: true, sensitivity: 'base' }).compare

/** Titles in the user's language: "Lamp 2" before "Lamp 10"; letter case and accents don't count. */
export const compareTitles = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' }).compare

/** Names in the user's language: sheet-2 before sheet-10; letter case and accents count. */
export const compareNames = new Intl.Collator(undefined, { numeric: true }).compare

/** Paths and other texts in the user's language, digits compared one by one. */
export const compareTexts = new Intl.Collator().compare
