import type { ReactNode } from 'react'
import { cn } from '../../kit/cn.ts'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { useToolbarSlot } from '../../kit/bars/toolbar-slot.ts'

/** What the views of a review are about. It stands in the bar above them, or at their top where there is no such bar. */
export function ReviewScope({ children }: { children: ReactNode }) {
  const inBar = useToolbarSlot('data-review-scope-slot')
  return inBar(
    <div className="flex min-w-0">
      <label className="zq-float zq-toolbar min-w-0 gap-1.5 px-3 text-sm text-muted [&_select]:field-sizing-content [&_select]:font-medium [&_select]:text-fg">
        <span className="flex-none">Scope:</span>
        {children}
      </label>
    </div>,
  )
}

interface DesignSourcesProps {
  /** What is known of the two sources. */
  pcb: string
  schematic: string
  /** How they stand to each other. */
  status: string
  note: string
  action: ReactNode
  children?: ReactNode
}

/** The saved files from which everything else is made. */
export const ReviewDesignSources = ({ pcb, schematic, status, note, action, children }: DesignSourcesProps) => (
  <section aria-label="Design sources" className="zq-card @container p-4">
    <h2 className="sr-only">Design sources</h2>
    <div className="grid items-center gap-x-5 gap-y-4 @lg:grid-cols-2 @4xl:grid-cols-[1fr_1fr_2fr_auto]">
      <Source icon="pcb" name="PCB" text={pcb} />
      <Source icon="schematic" name="Schematic" text={schematic} />
      <div className="@4xl:border-s @4xl:border-line @4xl:ps-5">
        <Standing status={status} note={note} />
      </div>
      <div className="@lg:justify-self-end">{action}</div>
    </div>
    {children && <div className="mt-2 -mb-2">{children}</div>}
  </section>
)

const Source = ({ icon, name, text }: { icon: IconName; name: string; text: string }) => (
  <div className="flex min-w-0 items-center gap-3">
    <Icon name={icon} width={20} height={20} className="flex-none text-muted" aria-hidden />
    <div className="zq-lines">
      <h3 className="text-base">{name}</h3>
      <small>{text}</small>
    </div>
  </div>
)

interface StandingProps {
  status: string
  warning?: boolean
  note?: string | undefined
}

const Standing = ({ status, warning = false, note }: StandingProps) => (
  <>
    <p className={cn('flex items-baseline gap-2 text-base font-medium', warning && 'text-warning')}>
      <i className="zq-dot" data-tone={warning ? 'warning' : undefined} aria-hidden />
      {status}
    </p>
    {note && <p className="zq-hint mt-0.5 ps-5.5">{note}</p>}
  </>
)

export interface ReviewUpdateRow {
  key: string
  item: string
  icon: IconName
  status: string
  /** Somebody should look at it. */
  warning: boolean
  note?: string
  /** What is to be known before acting on it. */
  details?: ReactNode
  /** The ways on. */
  actions: ReactNode
}

interface UpdateTableProps {
  title: string
  rows: readonly ReviewUpdateRow[]
  /** Folded away behind a line that says how its rows stand. */
  collapsed?: boolean
  summaryStatus?: string
  summaryWarning?: boolean
}

/** How saved files stand to the design from which they were made. */
export function ReviewUpdateTable(props: UpdateTableProps) {
  const { title, rows, collapsed = false, summaryStatus, summaryWarning = false } = props
  const table = (
    <div className="zq-card">
      <table className="zq-table @max-xl:block" aria-label={`${title} source review`}>
        <thead className="@max-xl:sr-only">
          <tr>
            <th scope="col">Item</th>
            <th scope="col">Status</th>
            <th scope="col" className="text-end">
              Update
            </th>
          </tr>
        </thead>
        <tbody className="@max-xl:block">
          {rows.map(({ key, ...row }) => (
            <UpdateRow key={key} {...row} />
          ))}
        </tbody>
      </table>
    </div>
  )
  return (
    <section aria-label={title}>
      {collapsed ? (
        <Disclosure label={title} icon="shield" badge={summaryStatus} warning={summaryWarning} className="px-0">
          {table}
        </Disclosure>
      ) : (
        <>
          <h2 className="mb-2 text-base">{title}</h2>
          {table}
        </>
      )}
    </section>
  )
}

/** Its cells stand below each other where there is no room for columns. */
const UpdateRow = ({ item, icon, status, warning, note, details, actions }: Omit<ReviewUpdateRow, 'key'>) => (
  <tr className="@max-xl:block @max-xl:border-b @max-xl:border-line @max-xl:py-2 @max-xl:last:border-0 @max-xl:*:block @max-xl:*:border-0 @max-xl:*:py-1">
    <th scope="row" className="static w-40 bg-transparent whitespace-normal text-fg @max-xl:w-auto @6xl:w-64">
      <span className="flex items-center gap-2 text-base">
        <Icon name={icon} width={28} height={28} className="-ms-1 flex-none p-1 text-muted" aria-hidden />
        {item}
      </span>
    </th>
    <td className="py-2">
      <div className="@6xl:flex @6xl:gap-3">
        <div className="min-w-0 flex-1">
          <Standing {...{ status, warning, note }} />
        </div>
        {details && (
          <div className="ps-5.5 @6xl:w-72 @6xl:ps-0 @6xl:[&_summary]:ms-auto [&_summary]:whitespace-nowrap [&_summary]:text-muted">
            <Disclosure variant="compact" label="Source details" icon="folder">
              <p className="zq-hint">{details}</p>
            </Disclosure>
          </div>
        )}
      </div>
    </td>
    <td className="text-end @6xl:w-86">
      <div className="flex flex-wrap items-start justify-end gap-2 @max-xl:justify-start">{actions}</div>
    </td>
  </tr>
)

export const ReviewKeepNote = () => (
  <p className="zq-status">
    <Icon name="shield" width={14} height={14} aria-hidden />
    Keeping a saved file does not mark the design as checked.
  </p>
)
