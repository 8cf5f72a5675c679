/** Of the heading and of the lines, which are two tables. Numbers are pixels; the part's name takes the rest. */
const WIDTHS = [64, 'clamp(130px, 22vw, 340px)', undefined, 100, 90, 120, 190, 48]

export const BomColumns = () => (
  <colgroup>
    {WIDTHS.map((width, column) => (
      <col key={column} style={{ width }} />
    ))}
  </colgroup>
)

interface Props {
  /** How many builds are planned; null while that isn't known. */
  batch: number | null
  /** Takes no room: the headings stand elsewhere for those who see them. */
  srOnly?: boolean
}

export function BomHead({ batch, srOnly = false }: Props) {
  const headings = [
    { text: '#', name: 'Row number' },
    { text: 'Ref' },
    { text: 'Part' },
    { text: 'Type' },
    { text: 'Per build', isNumber: true },
    { text: batch === null ? 'Batch quantity' : `For ${batch.toLocaleString()} builds`, isNumber: true },
    { text: 'Part number', className: 'pl-8' },
    { text: 'Actions', isHidden: true },
  ]
  return (
    <thead>
      <tr>
        {headings.map(({ text, name, isNumber, className, isHidden }) => (
          <th
            key={text}
            scope="col"
            aria-label={name}
            className={srOnly ? 'border-0 p-0' : isNumber ? 'text-end' : className}
          >
            {srOnly || isHidden ? <span className="sr-only">{text}</span> : text}
          </th>
        ))}
      </tr>
    </thead>
  )
}
