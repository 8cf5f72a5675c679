// The window's title is the product's name. The page may only put before it how much waits for the user: "(1) Tallvine".

const COUNT = /^\(\d+\) /

export const titleWithCount = (title: string, count: number): string =>
  (count > 0 ? `(${count}) ` : '') + title.replace(COUNT, '')

/** What the window shows while the page has this title. */
export const windowTitle = (product: string, pageTitle: string): string => (COUNT.exec(pageTitle)?.[0] ?? '') + product
