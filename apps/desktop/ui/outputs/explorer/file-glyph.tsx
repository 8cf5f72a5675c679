/*
 * Draws a small line icon for a kind of file, looked up in a table of SVG shapes and framed by one
 * shared `svg` element that sets stroke and size. Colour follows the text unless the class for the
 * kind says otherwise.
 */
import type { ReactNode } from 'react'
import { cn } from '../../kit/cn.ts'
import type { FileKind } from '../../widgets/file-appearance.ts'
import './file-glyph.css'

/**
 * Shared by `text` and `file`. The outline runs from (6, 3) to (14, 3), cuts the corner to (18, 7)
 * and closes at the bottom; the second stroke folds that corner.
 */
const page = <path d="M6 3h8l4 4v14H6zM14 3v4h4" />

/**
 * The `Record` type makes a new `FileKind` without a drawing a type error. Coordinates belong to
 * the 24 by 24 view box.
 */
const DRAWINGS: Record<FileKind, ReactNode> = {
  board: (
    <>
      <rect x="5" y="5" width="14" height="14" rx="2" />
      <path d="M9.5 9.5h5v5h-5zM9 2v3M15 2v3M9 19v3M15 19v3M2 9h3M2 15h3M19 9h3M19 15h3" />
    </>
  ),
  schematic: <path d="M7.5 7.5h9v9h-9zM12 2.5v5M12 16.5v5M2.5 12h5M16.5 12h5" />,
  code: <path d="M7.5 7 3 12l4.5 5M16.5 7l4.5 5-4.5 5M14 5l-4 14" />,
  text: (
    <>
      {page}
      <path d="M9 12h6M9 16h6" />
    </>
  ),
  data: (
    <path d="M8.5 4C6 4 7 10.5 4 12c3 1.5 2 8 4.5 8M15.5 4c2.5 0 1.5 6.5 4.5 8-3 1.5-2 8-4.5 8M12 10v.01M12 14v.01" />
  ),
  image: (
    <>
      <rect x="3" y="4.5" width="18" height="15" rx="2" />
      <circle cx="8" cy="9.5" r="1.5" />
      <path d="m4 17.5 5-4.5 3 2.5 4-4.5 4.5 5" />
    </>
  ),
  video: (
    <>
      <rect x="3" y="4.5" width="18" height="15" rx="2" />
      <path d="m10 9 5 3-5 3z" />
    </>
  ),
  drawing: <path d="M5 4v16h16zM2 16.5h20M9 2v20" />,
  model: <path d="m12 3 8 4.5v9L12 21l-8-4.5v-9zM4 7.5l8 4.5 8-4.5M12 12v9" />,
  archive: (
    <>
      <rect x="4" y="4" width="16" height="16" rx="2" />
      <path d="M12 4v2M10.5 7.5h3M12 9v2M10.5 12.5h3M12 14v2" />
    </>
  ),
  file: page,
}

/** The icon of a kind of file. The name beside it says the rest. */
export const FileGlyph = ({ kind, className }: { kind: FileKind; className?: string }) => (
  <svg
    width="17"
    height="17"
    viewBox="0 0 24 24"
    fill="none"
    stroke="currentColor"
    strokeWidth="1.6"
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden
    className={cn('zq-file-glyph', `zq-file-${kind}`, className)}
  >
    {DRAWINGS[kind]}
  </svg>
)
