import { record } from '@orvenix/common/record'
import { basename } from '../../kit/file-kinds.ts'

const LONGEST_SUMMARY = 100

/** The name of the file that an image tool looks at. */
export function imagePath(input: unknown): string {
  const { path, file_path, image_path } = record(input) ?? {}
  const given = path ?? file_path ?? image_path
  return typeof given === 'string' ? basename(given) : ''
}

/** What a command tool runs. */
export function commandText(input: unknown): string {
  if (typeof input === 'string') return input
  const { command, cmd } = record(input) ?? {}
  return [command, cmd].find((text) => typeof text === 'string') ?? ''
}

/** The first arguments of a call, on one line. */
export function summarizeArgs(input: unknown): string {
  if (input === undefined || typeof input === 'string') return input ?? ''
  if (typeof input !== 'object' || input === null) return JSON.stringify(input)
  return Object.entries(input)
    .slice(0, 3)
    .map(([name, value]) => `${name}=${typeof value === 'string' ? value : JSON.stringify(value)}`)
    .join(' ')
    .slice(0, LONGEST_SUMMARY)
}
