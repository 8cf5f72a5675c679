/*
 * Shows the formats as radio cards, the settings of a chosen stencil and the button that exports.
 * Format, thickness, laser form and busy state come in as props, and changes go out through
 * callbacks, so a choice shows only once the parent passes it back. Whether an export is possible
 * is decided outside as well. Only the fold of the less common formats lives here, in the DOM
 * element itself.
 */
import { useEffect, useId, useRef } from 'react'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { DEFAULT_STENCIL_THICKNESS_MM, STENCIL_THICKNESSES_MM } from '../../state/tables.ts'
import { FileGlyph } from '../explorer/file-glyph.tsx'
import { FILE_EXPORTS, type FileExport, GERBER_PACKAGE, SECONDARY_FILE_EXPORTS } from './export-kinds.ts'
import { LaserStencilPresetPanel } from './laser-stencil-panel.tsx'
import type { LaserStencilForm } from './laser-stencil.ts'

interface Props {
  /**
   * Cards appear in this order, split into primary and secondary ones.
   */
  choices: readonly FileExport[]
  kind: FileExport
  onKind: (kind: FileExport) => void
  thicknessMm: number
  onThickness: (millimetres: number) => void
  laserForm: LaserStencilForm
  onLaserForm: (form: LaserStencilForm) => void
  busy: boolean
  /**
   * When false the button is off, and note is where the user reads why.
   */
  canExport: boolean
  /** What the export is made from, or why there can't be one. */
  note: string
  /** Where the files will lie in the project. */
  folder: string
  onExport: () => void
}

/**
 * Choosing export_gerbers makes the whole package, so its card and button take their words from
 * GERBER_PACKAGE: "Create Gerber package" instead of "Export Gerbers".
 */
const aboutExport = (kind: FileExport) => (kind === 'export_gerbers' ? GERBER_PACKAGE : FILE_EXPORTS[kind])
const isSecondary = (kind: FileExport) => SECONDARY_FILE_EXPORTS.includes(kind)

/** What to make, with its settings and the button that makes it. */
export function FileExportControls(props: Props) {
  const { choices, kind, onKind, busy, canExport, note, onExport } = props
  const more = useRef<HTMLDetailsElement>(null)
  // Ties the note to the button through aria-describedby, so a screen reader tells why the button
  // is off.
  const noteId = useId()
  // Runs at mount and when the format changes, also from outside: choosing placements in the help
  // unfolds the row that holds its card. Going back to a primary format doesn't fold it again. The
  // ref is null when no secondary format is offered.
  useEffect(() => {
    // From then on the user folds it.
    if (isSecondary(kind) && more.current) more.current.open = true
  }, [kind])
  // With drill, placement and ZIP tools the badge reads "3 formats"; once placements are chosen it
  // reads "Pick and place", so the choice is visible while folded.
  const secondary = choices.filter(isSecondary)
  // Both lists use it, and the radios share one name, so they form a single group across the fold.
  const card = (choice: FileExport) => (
    <ExportChoice key={choice} kind={choice} checked={choice === kind} onChoose={() => onKind(choice)} />
  )
  return (
    <div className="flex flex-col gap-3">
      <fieldset disabled={busy} className="flex min-w-0 flex-col gap-2">
        <legend className="mb-2 text-lg font-semibold">What would you like to make?</legend>
        {/* Side by side in low windows, so that the button below is in sight. */}
        <div className="grid gap-2 [@media(height<=800px)]:@min-[900px]:grid-cols-3">
          {choices.filter((choice) => !isSecondary(choice)).map(card)}
        </div>
        {secondary.length > 0 && (
          <details ref={more}>
            <DisclosureSummary
              icon="library"
              label="More formats"
              badge={isSecondary(kind) ? aboutExport(kind).title : `${secondary.length} formats`}
            />
            <div className="flex flex-col gap-2 py-2">{secondary.map(card)}</div>
          </details>
        )}
        {kind === 'export_stencil' && <StencilThickness value={props.thicknessMm} onChange={props.onThickness} />}
        {kind === 'export_laser_stencil' && (
          <LaserStencilPresetPanel form={props.laserForm} onChange={props.onLaserForm} />
        )}
      </fieldset>
      {/* Beside the choices, which go off while it works: the button keeps the focus then. */}
      <div className="flex flex-wrap items-center justify-between gap-3">
        <div className="zq-hint min-w-0 flex-1 basis-64">
          <p id={noteId} role="status">
            {note}
          </p>
          <p>{`Saved under ${props.folder}`}</p>
        </div>
        <Button variant="primary" disabled={busy || !canExport} aria-describedby={noteId} onClick={onExport}>
          {busy ? (
            <>
              <Spinner /> Exporting…
            </>
          ) : (
            <>
              <Icon name="export" width={17} height={17} aria-hidden />
              {aboutExport(kind).action}
            </>
          )}
        </Button>
      </div>
    </div>
  )
}

interface ChoiceProps {
  kind: FileExport
  checked: boolean
  onChoose: () => void
}

function ExportChoice({ kind, checked, onChoose }: ChoiceProps) {
  // The table's own kind is the sort of file to draw; it is renamed because the prop kind already
  // names the export.
  const { title, detail, kind: glyph } = aboutExport(kind)
  return (
    <label className="zq-card">
      <span className="flex items-center gap-3 p-3">
        <input type="radio" name="project-export" value={kind} checked={checked} onChange={onChoose} />
        <FileGlyph kind={glyph} className="flex-none [@media(height<=800px)]:hidden" />
        <span className="min-w-0">
          <b className="block">{title}</b>
          <span className="zq-hint block">{detail}</span>
        </span>
      </span>
    </label>
  )
}

/**
 * A select hands back text, so Number turns "0.2" into 0.2 before it reaches the store. The label
 * for it is "0.20 mm". The value must be one of STENCIL_THICKNESSES_MM, or no option matches it.
 */
const StencilThickness = ({ value, onChange }: { value: number; onChange: (millimetres: number) => void }) => (
  <Field
    label="Stencil thickness"
    hint="Total stencil thickness. Match this to the total printed layer thickness in your slicer. Thicker stencils hold more paste."
  >
    <Select value={value} onChange={({ target }) => onChange(Number(target.value))} className="w-48">
      {STENCIL_THICKNESSES_MM.map((thickness) => (
        <option key={thickness} value={thickness}>
          {`${thickness.toFixed(2)} mm${thickness === DEFAULT_STENCIL_THICKNESS_MM ? ' (default)' : ''}`}
        </option>
      ))}
    </Select>
  </Field>
)
