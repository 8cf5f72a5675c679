import { cn } from '../../kit/cn.ts'
import { BOM_COLUMNS, type BomEntry } from './bom-columns.tsx'

/** The widths, of the headings and of the lines, which are two tables. */
export const BomWidths = () => (
  <colgroup>
    {BOM_COLUMNS.map(({ id, width }) => (
      <col key={id} style={{ width }} />
    ))}
  </colgroup>
)

interface Props extends Pick<BomEntry, 'batch'> {
  /** Takes no room: the headings stand elsewhere for those who see them. */
  srOnly?: boolean
}

export const BomHead = ({ batch, srOnly = false }: Props) => (
  <thead>
    <tr>
      {BOM_COLUMNS.map(({ id, heading, name, isNumber, isInset, hidesHeading }) => {
        const text = typeof heading === 'string' ? heading : heading(batch)
        return (
          <th
            key={id}
            scope="col"
            aria-label={name}
            className={srOnly ? 'border-0 p-0' : cn(isNumber && 'text-end', isInset && 'pl-8')}
          >
            {srOnly || hidesHeading ? <span className="sr-only">{text}</span> : text}
          </th>
        )
      })}
    </tr>
  </thead>
)
