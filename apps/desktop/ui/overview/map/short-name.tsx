import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { shortened } from './map-geometry.ts'

/** The name of the selection, before its tools. */
export const ShortName = ({ name, length }: { name: string; length: number }) => (
  <Tooltip text={name.length > length ? name : undefined} className="min-w-0">
    <b className="block truncate px-2 max-[480.01px]:hidden">{shortened(name, length)}</b>
  </Tooltip>
)
