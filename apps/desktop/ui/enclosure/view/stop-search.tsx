import { Button } from '../../kit/button.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'

/** Ends the search for a layout, which is all that can be stopped. */
export const StopSearch = ({ designer }: { designer: EnclosureDesigner }) => (
  <Button variant="ghost" size="sm" onClick={() => designer.layouts.cancel()}>
    Stop
  </Button>
)
