/*
 * Shows one board source of a parts list as a list item, with the actions that fit it. The case
 * from originCase decides what appears: a native source gets a schematic button, while an excluded
 * one gets neither the assistant button nor the file list. The assistant button calls ask, which
 * packs the source and the facts that identify the snapshot into JSON. SourceFiles lists the
 * design files and opens them through the UI store. No state is kept here: what shows is derived
 * from the props at each render.
 */
import type { BomSourceCoverage, ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Icon } from '../../kit/icon.tsx'
import { dayAndTimeText } from '../../kit/times.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { askAboutSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { needsReview, ORIGIN_STATUS, originCase, originDetail, originReason } from './origins.ts'

interface Props {
  snapshot: ProjectBomSnapshot
  source: BomSourceCoverage
  /** Absent while it isn't certain where the board's schematic shows. */
  onSchematic: (() => void) | undefined
}

/** A board source of the parts list: what it adds, and how well it could be read. */
export function OriginEntry({ snapshot, source, onSchematic }: Props) {
  const { name } = source
  const kind = originCase(source)
  // True for exactly the two cases in which originReason returns a text, so the warning colour,
  // the data-attention attribute and the reason below appear together. When false, the attribute
  // is left out rather than set to "false".
  const isDoubtful = needsReview(source)
  const reason = originReason(source)
  // A netlist source is both read and doubtful: it carries a warning, yet its button says "Ask
  // about parts", not "Get help". An excluded source counts as read too, which has no effect
  // because the texts that depend on this are not rendered for it.
  const isRead = kind !== 'unread'
  return (
    <li data-attention={isDoubtful || undefined} className="flex flex-col gap-1 border-b border-line px-3 py-2">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <span className="zq-lines basis-56">
          <b>{name}</b>
          <small>{originDetail(source)}</small>
        </span>
        <span className={cn('text-sm', isDoubtful ? 'text-warning' : 'text-muted')}>{ORIGIN_STATUS[kind]}</span>
        {kind === 'native' && (
          <Tooltip
            text={
              onSchematic
                ? 'Open this board’s schematic'
                : 'Current board ownership must match this parts snapshot before opening its schematic'
            }
          >
            <Button variant="ghost" size="sm" disabled={!onSchematic} onClick={onSchematic}>
              Open schematic
            </Button>
          </Tooltip>
        )}
        {kind !== 'excluded' && (
          <Tooltip text={isRead ? `Ask about ${name} parts` : `Help recover ${name} parts`}>
            <Button variant="ghost" size="sm" onClick={() => ask(snapshot, source)}>
              <Icon name="sparkles" width={16} height={16} aria-hidden />
              <span aria-hidden>{isRead ? 'Ask about parts' : 'Get help'}</span>
              <span className="sr-only">{isRead ? `Ask about ${name} parts` : `Help recover ${name} parts`}</span>
            </Button>
          </Tooltip>
        )}
      </div>
      {reason && <p className="text-sm text-warning">{reason}</p>}
      {kind !== 'excluded' && <SourceFiles snapshot={snapshot} source={source} isNative={kind === 'native'} />}
    </li>
  )
}

function SourceFiles({ snapshot, source, isNative }: Omit<Props, 'onSchematic'> & { isNative: boolean }) {
  // A snapshot without a file list is treated like one with an empty list: both show the sentence
  // that asks for a refresh.
  const { sourceFiles = [], sourceRevision } = source
  const open = (path: string) => {
    // Checked at the click, not at render: the paths belong to the snapshot's project, and
    // openProjectFile is given no project. After a switch to another project the click does
    // nothing.
    if (isActiveProject(snapshot.projectId)) useUiStore.getState().openProjectFile(path)
  }
  return (
    <details>
      <DisclosureSummary variant="compact" icon="folder" label="Source files" />
      <div className="flex flex-col gap-1 py-1 pl-6 text-sm text-muted">
        {isNative && <p>BOM exclusions from the schematic are respected.</p>}
        {sourceFiles.length > 0 ? (
          <ul>
            {sourceFiles.map(({ path }) => (
              <li key={path}>
                <Tooltip text={`Open ${path}`}>
                  <Button variant="ghost" size="sm" className="zq-ref max-w-full" onClick={() => open(path)}>
                    <span className="truncate">{path}</span>
                  </Button>
                </Tooltip>
              </li>
            ))}
          </ul>
        ) : (
          <p>File details were not recorded in this snapshot. Refresh parts to read them again.</p>
        )}
        <p>Read {dayAndTimeText(snapshot.capturedAt)}. Refresh parts after design changes.</p>
        {sourceRevision && <p className="wrap-anywhere">Read revision: {sourceRevision}</p>}
      </div>
    </details>
  )
}

/**
 * Takes the snapshot apart so that its lines stay out of the message; the assistant gets the one
 * source and what identifies the reading.
 */
function ask({ projectId, manifestSha256, revision, capturedAt }: ProjectBomSnapshot, source: BomSourceCoverage): void {
  const { name } = source
  const details = {
    source,
    manifestSha256,
    revision,
    capturedAt,
    instruction:
      'Design-file origin and per-build quantities. Source reading is not a parity, electrical-check or supplier-stock result.',
  }
  // The question follows the same split as the button's label: an unread source asks for recovery,
  // a native or netlist one for an explanation of what it contributes.
  askAboutSurface(
    { projectId, label: `Parts / ${name}`, details: JSON.stringify(details) },
    originCase(source) === 'unread'
      ? `Help me recover the parts list of ${name}. Inspect its declared design files, explain what is missing or unreadable and suggest the next step. Do not guess components or change unrelated boards.`
      : `Explain what ${name} contributes to the parts list: included components, exclusions and repeated board instances. Keep design quantities apart from supplier sourcing, and check the current files before suggesting changes.`,
  )
}
