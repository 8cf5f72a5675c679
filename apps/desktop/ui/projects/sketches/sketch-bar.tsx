/*
 * Draws the strip below the sketch pad's heading: import, the drawing's name, fit, the status
 * line, and a panel of options that unfolds beneath it. What it shows comes from the session's
 * view store, and its buttons call the session, which changes that store in turn. The one state
 * held here is the path picked in the list of saved drawings. It lives in the panel, so closing
 * the panel forgets it.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { FileButton } from './file-button.tsx'
import { SCENE_EXTENSION, SCENE_TYPE } from './sketch-files.ts'
import type { SketchSession } from './sketch-session.ts'

interface Props {
  session: SketchSession
  /** Drawings of the project that can be opened again. */
  saved: readonly string[]
  /**
   * Set while the session is busy, still looks for a draft or has completed. The options can be
   * unfolded even then; only what changes or moves the drawing is off.
   */
  disabled: boolean
}

/** What is being drawn, how it is kept, and the other drawings. */
export function SketchBar({ session, saved, disabled }: Props) {
  const { mode, hasDrawing, sourceName, showsOptions, status } = useStore(session.view)
  const isDrawing = mode === 'draw'
  // The name of an imported file wins. Without one, a canvas with something on it reads "Editable
  // drawing", and an empty one gives the tooltip "New drawing · .excalidraw supported".
  const name = sourceName ?? (hasDrawing ? 'Editable drawing' : `${SCENE_EXTENSION} supported`)
  return (
    <div className="relative z-10 flex flex-none items-center gap-2 border-b border-line py-1 pr-2 pl-5">
      {isDrawing && !hasDrawing && (
        <ImportButton session={session} disabled={disabled}>
          Import drawing…
        </ImportButton>
      )}
      {isDrawing && (
        <Tooltip text={hasDrawing || sourceName ? name : `New drawing · ${name}`} className="min-w-0 max-w-60">
          <span className="truncate">{name}</span>
        </Tooltip>
      )}
      {isDrawing && hasDrawing && (
        <Button size="sm" variant="ghost" disabled={disabled} onClick={session.fit}>
          Fit drawing
        </Button>
      )}
      {isDrawing && (
        <Tooltip text={status ?? undefined} cut className="min-w-0 shrink-[100]">
          <span role="status" className="truncate text-sm text-muted">
            {status}
          </span>
        </Tooltip>
      )}
      <Button
        size="sm"
        variant="ghost"
        className="ml-auto"
        aria-expanded={showsOptions}
        onClick={session.toggleOptions}
      >
        {isDrawing ? 'Drawing options' : 'Image details'}
        <Icon name="chevronDown" width={14} height={14} aria-hidden />
      </Button>
      {showsOptions && (
        <div className="zq-float absolute top-full right-2 mt-1 flex w-[min(24rem,100%-1rem)] flex-col items-start gap-3 p-4">
          <p>{purpose(isDrawing, session.target.projectId !== null)}</p>
          {isDrawing && <DrawingOptions session={session} saved={saved} disabled={disabled} />}
        </div>
      )}
    </div>
  )
}

/**
 * The project is asked about first, so without one both modes get the same text. The caller passes
 * the target's project, which is fixed for the whole opening.
 */
function purpose(isDrawing: boolean, hasProject: boolean): string {
  if (!hasProject) {
    return 'Saving keeps an idea draft. Create a project when you’re ready to build; nothing is sent to the agent yet.'
  }
  return isDrawing
    ? 'Save an editable PNG in this project and attach it to your next message. Each save keeps a new copy.'
    : 'Save the original image in this project and attach it to your next message.'
}

/**
 * Offers an import only once something is drawn. Before that the bar has the button itself, so the
 * two are not there together.
 */
function DrawingOptions({ session, saved, disabled }: Props) {
  const { hasDrawing, sourceName } = useStore(session.view)
  // Starts with the drawing the pad was opened for, or with '' if there was none. That path can be
  // missing from the list, so the button below checks that the list includes it, which also rules
  // out ''.
  const [chosen, setChosen] = useState(session.target.sourcePath ?? '')
  return (
    <>
      <p className="text-muted">
        {sourceName
          ? `${sourceName} · Original file will be preserved when you save.`
          : 'Import opens a copy; nothing is written until you save.'}
      </p>
      {hasDrawing && (
        <ImportButton session={session} disabled={disabled}>
          Replace draft from file…
        </ImportButton>
      )}
      {saved.length > 0 && (
        <>
          <Select
            aria-label="Saved drawings"
            value={chosen}
            disabled={disabled}
            onChange={(event) => setChosen(event.currentTarget.value)}
          >
            <option value="">Choose a drawing…</option>
            {saved.map((path) => (
              <option key={path} value={path}>
                {basename(path)}
              </option>
            ))}
          </Select>
          <Button
            size="sm"
            disabled={disabled || !saved.includes(chosen)}
            onClick={() => void session.openSavedDrawing(chosen)}
          >
            {hasDrawing ? 'Replace draft with saved copy' : 'Open a copy'}
          </Button>
          <p className="zq-hint">The saved original stays unchanged.</p>
        </>
      )}
    </>
  )
}

/**
 * The accept list only guides the file chooser; importDrawing checks name, size and content
 * itself. A null file, meaning no choice, is ignored.
 */
function ImportButton({ session, disabled, children }: Omit<Props, 'saved'> & { children: string }) {
  return (
    <FileButton
      size="sm"
      chooser="Import editable drawing"
      accept={`${SCENE_EXTENSION},${SCENE_TYPE}`}
      disabled={disabled || session.needsProjectChat}
      onFile={(file) => file && void session.importDrawing(file)}
    >
      {children}
    </FileButton>
  )
}
