/*
 * Holds two composer buttons: one picks files through the host and adds them to the draft, the
 * other opens the sketch through the UI store.
 */
import { modKey } from '../../../bridge/adapters.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { IconButton } from '../../kit/button.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { Icon } from '../../kit/icon.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { mimeFromPath } from './attachment-types.ts'

/**
 * The filter for the host's file picker; the extensions are written without a dot.
 */
const ATTACHABLE = {
  name: 'Images & documents',
  extensions: ['png', 'jpg', 'jpeg', 'gif', 'webp', 'pdf', 'md', 'txt', 'json'],
}

export function AttachButton({ draftKey, onError }: { draftKey: string; onError: (error: unknown) => void }) {
  const { host } = useCore()
  async function attachFiles() {
    const paths = await host.pickFile({ multiple: true, filters: [ATTACHABLE] })
    for (const path of paths) {
      // The draft key is the one from the render in which the button was pressed, so the files go
      // to that draft even if another is on show once the picker closes. Only path, type and name
      // are stored here, not the contents.
      useUiStore.getState().addAttachment(draftKey, { path, mime: mimeFromPath(path), label: basename(path) })
    }
  }
  if (host.platform === 'web') return null // no page is told where files lie
  return (
    <IconButton title="Attach file" className="size-8 text-muted" onClick={() => void attachFiles().catch(onError)}>
      <Icon name="paperclip" width={16} height={16} aria-hidden />
    </IconButton>
  )
}

export function SketchButton() {
  const { platform } = useCore().host
  return (
    <IconButton
      aria-label="Sketch"
      title={`Sketch (${modKey(platform)} + Shift + S)`}
      className="size-8 text-muted"
      onClick={() => useUiStore.getState().setSketchOpen(true)}
    >
      <Icon name="compose" width={16} height={16} aria-hidden />
    </IconButton>
  )
}
