/** The last name in a path. */
export const basename = (path: string): string => path.slice(path.lastIndexOf('/') + 1)

export const isImagePath = (path: string): boolean => /\.(png|jpe?g|gif|svg|webp)$/i.test(path)
