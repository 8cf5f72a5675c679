/** The last name in a path, whichever system wrote it. */
export const basename = (path: string): string => path.slice(path.search(/[^\\/]*$/))

export const isImagePath = (path: string): boolean => /\.(png|jpe?g|gif|svg|webp)$/i.test(path)
