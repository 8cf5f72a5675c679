import { clsx, type ClassValue } from 'clsx'
import { twMerge } from 'tailwind-merge'

/** Joins class names. Where two utilities set the same property, the later one stays: a caller's class wins. */
export const cn = (...names: ClassValue[]): string => twMerge(clsx(names))
