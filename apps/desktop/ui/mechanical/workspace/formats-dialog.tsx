/*
 * Lists the 3D file types that can be imported, with a button that leads on to the CAD setup. It
 * holds no state: the parent decides whether it is open and what closing or setting up does.
 */
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'

/**
 * `names` is also the React key, so no two entries may share it.
 */
const FORMATS = [
  { names: 'STL · OBJ', text: 'Import a mesh. Choose its source units and confirm the scale.' },
  {
    names: 'STEP · STP',
    text: 'Shown as a mesh that is made from the file. The original CAD file stays unchanged.',
  },
  {
    names: 'GLB',
    text: 'Import a self-contained 3D model. Standard GLB units are converted to millimetres.',
  },
]

interface Props {
  open: boolean
  onClose: () => void
  onSetUp: () => void
}

export const FormatsDialog = ({ open, onClose, onSetUp }: Props) => (
  <Dialog open={open} title="Supported 3D files" className="w-narrow" onClose={onClose}>
    <dl className="grid gap-3">
      {FORMATS.map(({ names, text }) => (
        <div key={names}>
          <dt>
            <b>{names}</b>
          </dt>
          <dd className="text-muted">{text}</dd>
        </div>
      ))}
    </dl>
    <p className="my-4">Up to 50 MiB per file. Use Move, Align or Measure after importing.</p>
    <Button size="sm" onClick={onSetUp}>
      Open CAD setup
    </Button>
  </Dialog>
)
