import { Dialog } from '../../kit/popups/dialog.tsx'
import { SvgViewer } from '../embed/svg-viewer.tsx'

interface Props {
  name: string
  svg: string
  onClose: () => void
}

/** A drawing in the whole window. */
export function DrawingDialog({ name, svg, onClose }: Props) {
  // Boards bring their own ground. Of other drawings nobody knows whether their lines can be seen on a dark one.
  const isBoard = svg.includes('data-tallvine-coordinate-system=')
  return (
    <Dialog open title={name} bare className="size-full" onClose={onClose}>
      <div className={isBoard ? 'h-full' : 'h-full [&_.zq-svg-host]:bg-(--zq-paper)'}>
        <SvgViewer svg={svg} fitLabel={isBoard ? 'Fit board' : undefined} />
      </div>
    </Dialog>
  )
}
