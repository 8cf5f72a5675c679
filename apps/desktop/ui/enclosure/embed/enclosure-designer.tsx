import { type RefObject, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { FileChooser } from '../../kit/fields/file-chooser.tsx'
import { useFileDrop } from '../../kit/fields/file-drop.ts'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { actionsDisabled } from '../design/designer-state.ts'
import { importCase } from '../design/existing-case.ts'
import type { EnclosureDesigner as Designer } from '../design/designer.ts'
import { useEnclosureDesigner } from '../design/use-designer.ts'
import { useDesignerScene } from '../scene/use-designer-scene.ts'
import { CompactView } from '../view/compact-view.tsx'
import { handleDesignerKey } from '../view/designer-keys.ts'
import '../view/enclosure.css'
import { OptionsPanel } from '../view/options-panel.tsx'
import { SceneTools } from '../view/scene-tools.tsx'
import type { EnclosureDesignerProps } from './designer.ts'

/**
 * Makes cases for the boards of a project. At first the whole place is the 3D view, with a few cards over it; the options
 * with all settings stand beside it.
 */
export function EnclosureDesigner(props: EnclosureDesignerProps) {
  const { active, onAssemblyModelsChange } = props
  const { designer, models } = useEnclosureDesigner(props)
  const [canvas, setCanvas] = useState<HTMLElement | null>(null)
  useDesignerScene(designer, { canvas, active, onAssemblyModelsChange })
  const state = useStore(designer.view)
  const { advanced, connectionsOpen, controlsExpanded } = state
  const chooserRef = useRef<HTMLInputElement>(null)
  const drop = useFileDrop((files) => {
    if (files.length === 1) void importCase(designer, files[0]!)
    else designer.set({ error: 'Drop one STL or STEP enclosure at a time.' })
  }, actionsDisabled(state))
  const rootRef = useRef<HTMLElement>(null)
  useNarrowing(rootRef, designer)
  /** A button that has gone, or went off, leaves the keys to the designer. */
  const keepKeys = () => focusIfLost(() => (active ? rootRef.current : null))
  useEffect(keepKeys, [active, state])
  return (
    <section
      ref={rootRef}
      aria-label="Enclosure designer"
      data-testid="enclosure-designer"
      data-advanced={advanced}
      data-connections={connectionsOpen}
      data-controls-expanded={controlsExpanded}
      hidden={!active}
      tabIndex={-1}
      className="zq-enclosure"
      onKeyDown={(event) => handleDesignerKey(event, designer)}
      onBlur={({ relatedTarget }) => relatedTarget === null && keepKeys()}
      {...drop.props}
    >
      <div ref={setCanvas} className="zq-case-canvas" />
      {advanced ? <SceneTools designer={designer} /> : <CompactView designer={designer} />}
      <OptionsPanel designer={designer} models={models} onChooseCase={() => chooserRef.current?.click()} />
      <FileChooser
        ref={chooserRef}
        accept=".stl,.step,.stp"
        aria-label="Enclosure file to import"
        onFiles={([file]) => file && void importCase(designer, file)}
      />
    </section>
  )
}

/** Below this width the tools of the 3D view would cover it. */
const ROOMY = 1290

/** Folds those tools away whenever the designer becomes narrow. */
function useNarrowing(rootRef: RefObject<HTMLElement | null>, { set }: Designer): void {
  useEffect(() => {
    let width = Infinity
    const sizes = new ResizeObserver(([entry]) => {
      const next = entry!.contentRect.width
      if (next === 0) return
      if (next < ROOMY && width >= ROOMY) set({ controlsExpanded: false })
      width = next
    })
    sizes.observe(rootRef.current!)
    return () => sizes.disconnect()
  }, [rootRef, set])
}
