/** The last name in a path, whichever system wrote it. */
export const basename = (path: string): string => path.slice(path.search(/[^\\/]*$/))

export const isImagePath = (path: string): boolean => /\.(png|jpe?g|gif|svg|webp)$/i.test(path)

export const isStepPath = (path: string): boolean => /\.(step|stp)$/i.test(path)
