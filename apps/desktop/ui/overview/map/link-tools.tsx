/*
 * Shows the name of the selected connection and a button for each of its two ends, which hands the
 * board of that end and the pressed button to `onFollow`.
 */
import type { AssemblyLink, AssemblyNode } from '../../../data/inspections/assembly.ts'
import { Button } from '../../kit/button.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { shortened } from './map-geometry.ts'
import { ShortName } from './short-name.tsx'

interface Props {
  link: AssemblyLink
  stale: boolean
  /** It isn't certain what the boards are now. */
  unavailable: boolean
  onFollow: (node: AssemblyNode, origin: Element) => void
}

/** The tools of the selected connection: the ways to its two boards. */
export function LinkTools({ link: { connection, a, b }, stale, unavailable, onFollow }: Props) {
  // An end without an available source keeps its button, because following it then leads to the
  // source tools; just its label and tooltip change. Stale or uncertain boards disable both ends.
  // The visible name is shortened, so the tooltip and the accessible label carry it in full.
  const end = (node: AssemblyNode, connector: string) => {
    const isAvailable = node.source?.status === 'available'
    const place = `${node.instance.name} · ${connector}`
    return (
      <Tooltip text={isAvailable ? place : `${place} · Source unavailable`} className="min-w-0">
        <Button
          variant="ghost"
          size="sm"
          disabled={unavailable || stale}
          aria-label={`${isAvailable ? 'Open board' : 'Show source tools'}: ${place}`}
          onClick={({ currentTarget }) => onFollow(node, currentTarget)}
        >
          {shortened(node.instance.name, 15)} · {connector}
        </Button>
      </Tooltip>
    )
  }
  return (
    <>
      <ShortName name={connection.name} length={22} />
      {end(a, connection.a.connector)}
      <span aria-hidden>↔</span>
      {end(b, connection.b.connector)}
      <span className={stale ? 'px-2 text-sm text-warning' : 'px-2 text-sm text-muted'}>
        {stale ? 'Project changed · select again' : 'Unverified'}
      </span>
    </>
  )
}
