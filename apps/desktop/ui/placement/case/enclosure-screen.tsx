/*
 * Draws the case form and, once a case exists, its status, findings, downloads and drawing. It
 * keeps no state of its own: edits go out through onDraftChange, actions through the other
 * callbacks, and the results come back as props. EnclosureScreen compares the draft with the
 * settings of the saved case, and that comparison decides which texts and which generate button
 * appear. MadeCase is rendered only for an existing case and gets the finished button passed in.
 */
import { type ReactNode, useId } from 'react'
import { Button } from '../../kit/button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Field, Input, Select } from '../../kit/fields/field.tsx'
import type { IconName } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { stepByKey } from '../../kit/fields/number-draft.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import {
  enclosureDimensionError,
  enclosureDraftChanged,
  MOST_CLEARANCE_MM,
  MOST_OFFSET_MM,
  parseMm,
  type PlacementEnclosureDraft,
} from './enclosure-draft.ts'
import type { PlacementEnclosureView } from './enclosure-view.ts'

interface Props {
  /** Null before the first answer. */
  view: PlacementEnclosureView | null
  /**
   * What is typed now; view.draft holds the settings of the saved case, and the two may differ.
   */
  draft: PlacementEnclosureDraft
  busy: boolean
  error: string | null
  /**
   * The path of the running download, or null. While it is set, every download button is disabled
   * and the matching one shows the progress text.
   */
  downloading: string | null
  onDraftChange: (change: Partial<PlacementEnclosureDraft>) => void
  onGenerate: () => void
  onCheck: () => void
  onDownload: (path: string) => void
  onOpenFiles: (path: string) => void
}

/** Of two findings and more this many are in sight without unfolding them. */
const SHOWN_ISSUES = 6

/** The form for a case, and what came of it. */
export function EnclosureScreen(props: Props) {
  const { view, draft, busy, error, onDraftChange, onGenerate } = props
  const offsetError = enclosureDimensionError(draft.outlineOffsetMm, MOST_OFFSET_MM, 'Outline offset')
  const clearanceError = enclosureDimensionError(draft.clearanceMm, MOST_CLEARANCE_MM, 'Clearance')
  // Blocks generating and also hides the general error, as the fields already show their own.
  const isInvalid = offsetError !== null || clearanceError !== null
  // Null both before the first answer and when the answer says that there is no case, so the rest
  // needs just one check.
  const made = view?.exists ? view : null
  // Compared by value, so typing '1.0' over a saved '1' doesn't count as a change.
  const isChanged = made !== null && enclosureDraftChanged(draft, made.draft)
  // Used in three places, of which one shows at a time: the header without a case, the row about
  // changed settings, or MadeCase when nothing has changed.
  const generate = (label: string, variant?: 'primary') => (
    <Button variant={variant} disabled={busy || isInvalid} onClick={onGenerate}>
      {label}
    </Button>
  )
  return (
    <section className="flex flex-col gap-3">
      <header className="flex items-start gap-3">
        <div className="min-w-0 flex-1">
          <h3 className="text-lg font-semibold">{made ? 'Your enclosure' : 'Create a printable enclosure'}</h3>
          <p className="text-muted">{subtitle(view)}</p>
        </div>
        {busy && <Spinner />}
        {!made && generate('Generate', 'primary')}
      </header>

      <div className="grid grid-cols-2 gap-3">
        <MmField
          label="Outline offset (mm)"
          value={draft.outlineOffsetMm}
          fallback={0}
          max={MOST_OFFSET_MM}
          error={offsetError}
          onChange={(outlineOffsetMm) => onDraftChange({ outlineOffsetMm })}
        />
        <MmField
          label="Clearance (mm)"
          value={draft.clearanceMm}
          fallback={1}
          max={MOST_CLEARANCE_MM}
          error={clearanceError}
          onChange={(clearanceMm) => onDraftChange({ clearanceMm })}
        />
      </div>
      <Fastening draft={draft} onChange={onDraftChange} />

      {isChanged && (
        <div className="flex items-center gap-3">
          <p className="flex-1">Settings changed. Regenerate to update the preview and files.</p>
          {generate(busy ? 'Regenerating…' : 'Regenerate', 'primary')}
        </div>
      )}
      {error && !isInvalid && (
        <p role="alert" className="text-danger">
          {error}
        </p>
      )}
      {view?.cadError && (
        <p role="alert" className="text-danger">
          Case files were generated, but the CAD model could not be updated: {view.cadError}
        </p>
      )}
      {made && <MadeCase {...props} view={made} isChanged={isChanged} regenerate={generate('Regenerate')} />}
    </section>
  )
}

/**
 * Three states: no answer yet, an answer without a case, whose summary is shown, and a saved case,
 * with its size if all three dimensions were usable.
 */
function subtitle(view: PlacementEnclosureView | null): string {
  if (!view) return 'Generate a printable case from the board outline, holes and connectors.'
  if (!view.exists) return view.summary
  return view.sizeLabel ? `Saved case · ${view.sizeLabel}` : 'Saved generated case'
}

interface MmFieldProps {
  label: string
  value: string
  /** What an empty field stands for. */
  fallback: number
  /**
   * The upper limit for stepping by key. Typed text may exceed it and is then reported through
   * error.
   */
  max: number
  error: string | null
  onChange: (value: string) => void
}

function MmField({ label, value, fallback, max, error, onChange }: MmFieldProps) {
  return (
    <Field label={label} error={error}>
      <Input
        inputMode="decimal"
        autoComplete="off"
        value={value}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={(event) => {
          // Stepping starts from the number the field stands for, so an empty clearance steps from
          // 1 and not from 0.
          const next = stepByKey(event.key, parseMm(value, fallback), { step: 0.5, min: 0, max })
          // Null means that the key isn't one for stepping, and the input handles it as usual.
          if (next === null) return
          event.preventDefault()
          onChange(next)
        }}
      />
    </Field>
  )
}

function Fastening({ draft, onChange }: { draft: PlacementEnclosureDraft; onChange: Props['onDraftChange'] }) {
  const { ventPattern, ventFaces, snapFit } = draft
  // The badge tells the choice while the section is folded, such as "grid vents · Snap-fit clips".
  const vents = ventPattern === 'none' ? 'No vents' : `${ventPattern} vents`
  return (
    <Folded icon="settings" label="Vents and fastening" badge={`${vents}${snapFit ? ' · Snap-fit clips' : ''}`}>
      <div className="grid grid-cols-2 gap-3">
        <Field label="Vent pattern">
          <Select
            value={ventPattern}
            onChange={({ target }) => onChange({ ventPattern: target.value as typeof ventPattern })}
          >
            <option value="none">None</option>
            <option value="grid">Grid</option>
            <option value="slots">Slots</option>
            <option value="honeycomb">Honeycomb</option>
          </Select>
        </Field>
        <Field label="Vent faces">
          <Select
            value={ventFaces}
            disabled={ventPattern === 'none'}
            onChange={({ target }) => onChange({ ventFaces: target.value as typeof ventFaces })}
          >
            <option value="lid">Lid</option>
            <option value="walls">Walls</option>
            <option value="both">Lid + walls</option>
          </Select>
        </Field>
      </div>
      <CheckLine label="Snap-fit clips" checked={snapFit} onChange={(isChecked) => onChange({ snapFit: isChecked })} />
    </Folded>
  )
}

interface MadeCaseProps extends Props {
  /**
   * Narrows the inherited prop: here a view is certain.
   */
  view: PlacementEnclosureView
  isChanged: boolean
  regenerate: ReactNode
}

function MadeCase({ view, isChanged, regenerate, busy, downloading, ...actions }: MadeCaseProps) {
  // Two findings or more are listed in full in the fold, and the first six again in plain sight.
  // With eight, the fold has eight and the open list six. A single finding gets no list and is
  // left to statusText.
  const { issues, files, previewSvg } = view
  // Leaves out the record and the drawing: of .json, .stl, -lid.stl, .step and .svg, three get a
  // button.
  const models = files.filter((path) => /\.(stl|step)$/i.test(path))
  return (
    <>
      <p role="status">{statusText(view, isChanged)}</p>
      {issues.length > 1 && (
        <Folded icon="warning" label={`Alignment findings · ${issues.length}`}>
          <IssueList issues={issues} />
        </Folded>
      )}
      <div className="flex gap-2">
        <Tooltip text="Compare cutouts and mounting holes with the saved PCB. This does not check the full assembly or physical fit.">
          <Button disabled={busy} onClick={actions.onCheck}>
            Check alignment
          </Button>
        </Tooltip>
        {!isChanged && regenerate}
      </div>
      {models.length > 0 && (
        <Folded icon="export" label="Downloads and files">
          <h4 className="font-semibold">Files for printing and CAD</h4>
          <p className="text-muted">
            Download the base and lid for 3D printing, or STEP for CAD editing. These files are also saved in your
            project alongside the enclosure specification.
          </p>
          <div className="flex flex-wrap gap-2">
            {models.map((path) => (
              <Tooltip key={path} text={path}>
                <Button disabled={busy || downloading !== null} onClick={() => actions.onDownload(path)}>
                  {path === downloading ? 'Downloading…' : downloadLabel(path)}
                </Button>
              </Tooltip>
            ))}
          </div>
          <Button
            variant="ghost"
            className="self-start"
            onClick={() => {
              // One file is enough to open the list of files at the right place. The button is
              // rendered only if there is a model, so a path is found.
              const path = modelFile(files)
              if (path) actions.onOpenFiles(path)
            }}
          >
            View generated files →
          </Button>
        </Folded>
      )}
      {issues.length > 1 && (
        <div className="text-warning">
          <IssueList issues={issues.slice(0, SHOWN_ISSUES)} />
        </div>
      )}
      {previewSvg && (
        <Folded icon="image" label="Cutout drawing">
          {/* As an image nothing in it can run. */}
          <img
            alt="Openings of the case"
            className="max-w-full"
            src={`data:image/svg+xml;charset=utf-8,${encodeURIComponent(previewSvg)}`}
          />
        </Folded>
      )}
    </>
  )
}

function Folded({ children, ...summary }: { icon: IconName; label: string; badge?: string; children: ReactNode }) {
  return (
    <details>
      <DisclosureSummary {...summary} variant="compact" />
      <div className="flex flex-col gap-3 py-2">{children}</div>
    </details>
  )
}

function IssueList({ issues }: { issues: readonly string[] }) {
  // Two findings may have the same words, so the keys are made from the position and not from the
  // text.
  const id = useId()
  return (
    <ul className="list-disc pl-5">
      {issues.map((issue, index) => (
        <li key={`${id}${index}`}>{issue}</li>
      ))}
    </ul>
  )
}

/**
 * The order matters, since several states can hold at once. Changed settings come before a changed
 * board, and that before the findings: a stale case with issues is reported as "PCB changed". The
 * counts appear only when none of these apply.
 */
function statusText(view: PlacementEnclosureView, isChanged: boolean): string {
  const { stale, ok, cutouts, holes, vents, clips, issues } = view
  if (isChanged) return 'Preview and downloads show the last generated settings.'
  if (stale) return 'PCB changed · Review before regenerating.'
  // A case can be not ok without any finding that has a message, hence the general sentence.
  if (!ok) return issues[0] ?? 'Cutouts need attention.'
  return `Saved case · ${cutouts.length} cutout(s) · ${holes} hole(s) · ${vents} vent(s) · ${clips} clip(s)`
}

/**
 * Base and lid are both STL files, and only the ending of the name tells them apart.
 */
const isLid = (path: string): boolean => /-lid\.stl$/i.test(path)

function downloadLabel(path: string): string {
  if (/\.step$/i.test(path)) return 'Download STEP'
  // Any path that is neither STEP nor a lid is called the base, which holds because the callers
  // pass STL and STEP files only.
  return isLid(path) ? 'Download lid STL' : 'Download base STL'
}

/**
 * Prefers the base, then takes the first model of either kind, which may be the lid. Undefined if
 * the list has no model.
 */
const modelFile = (files: readonly string[]): string | undefined =>
  files.find((path) => /\.stl$/i.test(path) && !isLid(path)) ?? files.find((path) => /\.(stl|step)$/i.test(path))
