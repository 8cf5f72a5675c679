import type { SchematicPreviewContent } from '@orvenix/model/receipts'
import { IconButton } from '../../kit/button.tsx'
import { Select } from '../../kit/fields/field.tsx'

type Sheet = SchematicPreviewContent['sheets'][number]

interface Props {
  sheets: readonly Sheet[]
  /** The drawing that is shown. */
  selected: string | null | undefined
  busy: boolean
  onSelect: (path: string) => void
}

/** Leads through the sheets of a schematic; nothing when there is only one. */
export function SchematicSheetNav({ sheets, selected, busy, onSelect }: Props) {
  if (sheets.length < 2) return null
  const index = sheets.findIndex(({ path }) => path === selected)
  const step = (by: -1 | 1) => {
    const sheet = index < 0 ? undefined : sheets[index + by]
    return { disabled: busy || !sheet, onClick: () => sheet && onSelect(sheet.path) }
  }
  return (
    <div role="group" aria-label="Sheet" className="zq-float zq-toolbar min-w-0">
      <IconButton title="Previous schematic sheet" size="sm" {...step(-1)}>
        ←
      </IconButton>
      <Select
        aria-label="Schematic sheet"
        size="sm"
        className="min-w-0"
        disabled={busy}
        value={index < 0 ? '' : sheets[index]?.path}
        onChange={({ target }) => onSelect(target.value)}
      >
        {index < 0 && <option value="" hidden />}
        {sheets.map((sheet, position) => (
          <option key={sheet.path} value={sheet.path}>
            {sheetLabel(sheet, position)}
          </option>
        ))}
      </Select>
      <IconButton title="Next schematic sheet" size="sm" {...step(1)}>
        →
      </IconButton>
    </div>
  )
}

function sheetLabel({ name, nativeSheet }: Sheet, position: number): string {
  if (!nativeSheet) return `${position + 1} · Saved drawing · ${name.replace(/\.svg$/i, '')}`
  const { pageNumber, hierarchyPath } = nativeSheet
  return `${pageNumber} · ${hierarchyPath === '/' ? 'Root circuit' : hierarchyPath}`
}
