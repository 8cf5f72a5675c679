import type { ReactNode } from 'react'
import { useProjectOrder } from '../../../data/accessors/project-order.ts'
import { usePcbCheckRevision } from '../../../data/inspections/inspections.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { livenessOf } from '../../kit/feedback/spoken.tsx'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { pcbReportStatus, type ReportStatus, type SavedCheck, schematicReportStatus } from './report-status.ts'

interface Props {
  projectId: string
  drc: unknown
  erc: unknown
  hasPcb: boolean
  hasSchematic: boolean
  sourceReady: boolean
  /** Whether a report is being read for the first time. */
  loading: boolean
  drcError: boolean
  ercError: boolean
  runningCheck: SavedCheck['running']
  /** The buttons that run the checks. At most one of them is the main one: what is missing or out of date comes first. */
  pcbAction: (isMain: boolean) => ReactNode
  schematicAction: (isMain: boolean) => ReactNode
  onOpenPcb: () => void
  onOpenSchematic: () => void
}

/** Of what the two saved reports are, how much they list, and what to do next. */
export function CheckReportStatus({ projectId, sourceReady, loading, runningCheck: running, ...props }: Props) {
  const { drc, erc, hasPcb, hasSchematic, drcError, ercError } = props
  const revision = usePcbCheckRevision(projectId, { enabled: Boolean(drc) })
  const order = useProjectOrder(projectId)
  const common = { sourceReady, loading, running }
  const pcb = pcbReportStatus({ ...common, hasFile: hasPcb, report: drc, failed: drcError }, revision)
  const schematic = schematicReportStatus({ ...common, hasFile: hasSchematic, report: erc, failed: ercError }, order)
  const openDisabled = !sourceReady || running !== undefined
  return (
    <div role="group" aria-label="Design check status" className="grid flex-none gap-3 @2xl:grid-cols-2">
      <StatusCard
        icon="pcb"
        title="PCB checks"
        subtitle="Clearances, copper and unconnected pads · DRC"
        {...pcb}
        action={props.pcbAction(pcb.lacks !== null)}
        open={{ label: hasPcb ? 'Open PCB' : 'Add PCB', disabled: openDisabled, onClick: props.onOpenPcb }}
        retry={revision.isError && { label: 'Retry source check', onClick: () => void revision.refetch() }}
      />
      <StatusCard
        icon="schematic"
        title="Schematic checks"
        subtitle="Electrical connections and pin rules · ERC"
        {...schematic}
        action={props.schematicAction(schematic.lacks !== null && pcb.lacks === null)}
        open={{
          label: hasSchematic ? 'Open schematic' : 'Add schematic',
          disabled: openDisabled,
          onClick: props.onOpenSchematic,
        }}
        retry={
          Boolean(erc) && order.isError && { label: 'Retry ERC source check', onClick: () => void order.refetch() }
        }
      />
    </div>
  )
}

interface CardAction {
  label: string
  onClick: () => void
}

interface CardProps extends ReportStatus {
  icon: IconName
  title: string
  subtitle: string
  action: ReactNode
  open: CardAction & { disabled: boolean }
  retry: CardAction | false
}

/** Makes room for the findings in a low window. */
const LOW = '[@media(max-height:700px)]:sr-only'

function StatusCard({ icon, title, subtitle, action, open, retry, ...report }: CardProps) {
  const { status, count, countTone, help, isWarning, lacks } = report
  return (
    <section aria-label={title} className="zq-card flex flex-wrap items-start gap-3 p-3.5">
      <Icon name={icon} width={20} height={20} className="mt-0.5 flex-none text-muted" aria-hidden />
      <div className="min-w-0 flex-1 basis-44">
        <h2 className="text-base">{title}</h2>
        <p className={cn('zq-hint', LOW)}>{subtitle}</p>
        {/* Seen first is the result, heard first whether it holds. */}
        <div className="mt-2.5 flex flex-col items-start gap-0.5">
          <p
            role="status"
            aria-live={livenessOf(status)}
            className="zq-status"
            data-tone={isWarning && lacks === 'current result' ? 'warning' : undefined}
          >
            <Icon name={isWarning ? 'warning' : 'info'} width={14} height={14} aria-hidden />
            {status}
          </p>
          {count && (
            <p data-tone={countTone} className="order-first text-md font-semibold text-(--tone,inherit)">
              {count}
            </p>
          )}
        </div>
        <p className={cn('zq-hint mt-1', LOW)}>{help}</p>
      </div>
      <div className="flex flex-none items-center gap-1.5 @md:flex-col @md:items-end">
        {action}
        <Button variant="ghost" size="sm" disabled={open.disabled} onClick={open.onClick}>
          {open.label}
        </Button>
        {retry && (
          <Button size="sm" onClick={retry.onClick}>
            {retry.label}
          </Button>
        )}
      </div>
    </section>
  )
}

interface AvailabilityProps {
  /** Whether the board has a schematic. */
  available: boolean
  disabled: boolean
  onOpen: () => void
  children?: ReactNode
}

/** The same, in short, for the schematic of a member board. */
export const SchematicAvailability = ({ available, disabled, onOpen, children }: AvailabilityProps) => (
  <section aria-label="Schematic availability" className="zq-card flex flex-none flex-wrap items-start gap-3 p-3.5">
    <Icon name="schematic" width={20} height={20} className="mt-0.5 flex-none text-muted" aria-hidden />
    <div className="min-w-0 flex-1 basis-56">
      <h2 className="text-base">{available ? 'Schematic available' : 'No schematic added'}</h2>
      <p className="text-sm">
        {available
          ? 'Open the saved circuit for this board.'
          : 'Find it in this project, import files, or ask Tallvine to create it.'}
      </p>
      <p className="zq-hint mt-1">
        PCB checks review the board layout. Schematic electrical checks and comparison with the PCB are separate.
      </p>
      {children}
    </div>
    <Button size="sm" disabled={disabled} onClick={onOpen}>
      {available ? 'Open schematic' : 'Add schematic'}
    </Button>
  </section>
)
