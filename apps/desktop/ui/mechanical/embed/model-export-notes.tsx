/*
 * Sorts a model's warnings into missing part models and anything else, and words the heading,
 * advice and question to match. The ask button prepares a question for the assistant with the
 * export context as JSON. Without warnings only the folded details remain, which can still name
 * the model folder.
 */
import { counted } from '@orvenix/common/counted'
import { BOARD_MODEL_PATH } from '@orvenix/model/project-files'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { askAboutSurface } from '../../state/assistant.ts'
import { missingModelReferences } from '../models/model-notes.ts'

interface Props {
  projectId: string
  /** What the maker of the model said. */
  warnings: string[]
  /** Where further part models were looked for. */
  modelProjectDirectory?: string | undefined
  /**
   * Falls back to the project's own board model.
   */
  path?: string
  /** These two only for the model of a member board. */
  sourceId?: string
  /**
   * Left undefined for the project's own board, and JSON.stringify then drops both keys from the
   * details.
   */
  manifestSha256?: string
  /** Is told when a question has been prepared. */
  onAsk?: (() => void) | undefined
}

/**
 * Goes into the details rather than into the question itself, and is the same for both wordings of
 * the question. It limits the help to finding models, with circuit files left unchanged.
 */
const INSTRUCTION =
  'Find exact models using saved footprint model paths and local libraries first. Explain missing inputs and verified matches. Keep components, footprints, routing and circuit files unchanged; do not imply model completeness or physical fit is verified.'

/** What a board's model lacks, and the way to complete it. */
export function ModelExportNotes({
  projectId,
  warnings,
  modelProjectDirectory,
  path = BOARD_MODEL_PATH,
  sourceId,
  manifestSha256,
  onAsk,
}: Props) {
  // References of the parts, taken from the text of the warnings; a warning about something else
  // adds none.
  const missing = missingModelReferences(warnings)
  const lacksModels = missing.length > 0
  // Wider than lacksModels: a warning that names no missing model still gets the heading, the
  // button and the technical details, in the general wording.
  const hasWarnings = warnings.length > 0
  const ask = () => {
    // The warnings go along unshortened, so the assistant also sees those that the question
    // doesn't mention.
    const details = { path, sourceId, manifestSha256, modelProjectDirectory, warnings, instruction: INSTRUCTION }
    // With U1 and R7 missing, the question asks for the models for "U1 and R7"; with none missing
    // it asks about the warnings in general.
    askAboutSurface(
      { projectId, label: '3D model export notes', details: JSON.stringify(details) },
      lacksModels
        ? `Help me find the exact 3D models for ${missing.join(' and ')}. Check available libraries and tell me what is needed to complete this preview.`
        : 'Help me resolve this 3D preview’s export warnings. What should I do next?',
    )
    // Runs after the question is prepared, so a caller that closes or switches its view here
    // doesn't lose it.
    onAsk?.()
  }
  // The summary sits outside the warnings block, because the model folder is worth showing even
  // when the exporter reported nothing. Its icon and label follow the same two flags as the
  // heading, so both tell the same story.
  return (
    <div className="grid gap-2 text-sm">
      {hasWarnings && (
        <>
          <b>{lacksModels ? `${counted(missing.length, 'component model')} missing` : 'Model export needs review'}</b>
          <p>
            {lacksModels
              ? `The exporter could not include models for ${missing.join(', ')}. Review these before relying on appearance or physical fit.`
              : 'The exporter reported notes about this saved model. Review the details before relying on the preview.'}
          </p>
          <Tooltip text="Prepare a request in Ask Tallvine">
            <Button size="sm" className="justify-self-start" onClick={ask}>
              <Icon name="sparkles" width={16} height={16} aria-hidden />
              {lacksModels ? 'Find missing models' : 'Ask how to resolve'}
            </Button>
          </Tooltip>
          <p className="text-muted">
            Review and send the prepared request in Ask Tallvine. You can keep inspecting or export this incomplete
            preview. Resolve missing models before relying on component appearance or fit.
          </p>
        </>
      )}
      <details>
        <DisclosureSummary
          icon={hasWarnings ? 'warning' : 'folderOpen'}
          label={lacksModels ? 'Review missing models' : 'Export details'}
          warning={hasWarnings}
          variant="compact"
        />
        <div className="grid gap-2 py-2">
          {lacksModels && (
            <>
              <ul aria-label="Components missing 3D models" className="grid gap-1">
                {missing.map((reference) => (
                  <li key={reference}>
                    <b className="zq-ref">{reference}</b> 3D model not included
                  </li>
                ))}
              </ul>
              <p>The PCB still contains these components. Where this preview shows them, it is with a plain shape.</p>
            </>
          )}
          {modelProjectDirectory !== undefined && (
            <p>
              Imported component-model folder: <code>{modelProjectDirectory}</code>. This records the export context;
              component files and full model coverage remain unverified.
            </p>
          )}
          {hasWarnings && (
            <details>
              <DisclosureSummary icon="terminal" label="Technical details" variant="compact" />
              <p>Original exporter messages, including file paths:</p>
              <pre tabIndex={0} className="max-h-60 overflow-auto font-mono text-xs select-text">
                {warnings.join('\n')}
              </pre>
            </details>
          )}
        </div>
      </details>
    </div>
  )
}
