import type { CopyStatus, UnsavedCopy } from '../../kit/unsaved-copies.ts'
import { canBeRecovered, parseSketchRecovery, sketchCopies, type SketchRecoveryRecord } from './recovery-store.ts'
import { hasDrawing, type Scene, type SceneTools } from './scene.ts'
import { isSketchOf, SCENE_TYPE, sketchRecoverySignature } from './sketch-files.ts'

/** Drawings that aren't saved, by recovery key: what the page remembers from one opening of the sketch pad to the next. */
export type SketchMemory = Map<string, { scene: Scene; source: File | null }>

interface Options {
  memory: SketchMemory
  loadTools: () => Promise<SceneTools>
  /** Where the draft belongs. It changes when saving has made a project for it. */
  currentKey: () => string
  onStatus: (status: string) => void
}

const STATUS_TEXTS: Partial<Record<CopyStatus, string>> = {
  waiting: 'Keeping local draft…',
  kept: 'Draft kept on this device · Save and attach to add it to the project.',
  failed: 'Could not keep a recovery copy. Save and attach before reloading or quitting.',
}

/** Keeps the drawing of an open sketch pad on this device until it is saved. */
export class KeptDraft {
  scene: Scene | null = null
  /** The imported drawing, to be saved as it is. */
  source: File | null = null
  /** There is a drawing worth keeping. */
  isNeeded = false
  readonly #options: Options
  #key: string
  #copy: UnsavedCopy
  #isCompleted = false
  #signature = sketchRecoverySignature([])

  constructor(options: Options) {
    this.#options = options
    this.#key = options.currentKey()
    this.#copy = this.#copyOf(this.#key)
  }

  #copyOf(key: string): UnsavedCopy {
    const copy = sketchCopies(key)
    copy.onStatus = (status) => {
      const text = STATUS_TEXTS[status]
      if (text) this.#options.onStatus(text)
    }
    return copy
  }

  /** Finds what the page remembers. */
  recall(): boolean {
    const remembered = this.#options.memory.get(this.#key)
    if (!remembered) return false
    this.#take(remembered.scene, remembered.source)
    this.isNeeded = remembered.source !== null || hasDrawing(remembered.scene)
    return true
  }

  /** Finds what an earlier page has left on this device. */
  async recover(): Promise<boolean> {
    const found = await this.#copy.find(null, isSketchOf(this.#key))
    if (!found) return false
    const kept = parseSketchRecovery(found.value)
    if (!kept) throw new Error('The local sketch draft could not be recovered.')
    const { loadScene } = await this.#options.loadTools()
    const scene = await loadScene(new Blob([kept.scene], { type: SCENE_TYPE }))
    const { blob, name, lastModified } = kept.source ?? {}
    this.#take(scene, blob && name ? new File([blob], name, { type: SCENE_TYPE, lastModified }) : null)
    this.#copy.takeOver(found)
    this.isNeeded = true
    return true
  }

  #take(scene: Scene, source: File | null): void {
    this.scene = scene
    this.source = source
    this.#signature = sketchRecoverySignature(scene.elements)
  }

  /** Another drawing takes the place of this one. */
  replace(scene: Scene, source: File | null): void {
    this.#take(scene, source)
    this.#keep()
    void this.persist()
  }

  /** The canvas reports every change, also of the view alone: that isn't worth a write. */
  changed(scene: Scene): void {
    this.scene = scene
    const signature = sketchRecoverySignature(scene.elements)
    if (signature === this.#signature) return
    this.#signature = signature
    this.#keep()
  }

  #keep(): void {
    if (this.#isCompleted) return
    this.isNeeded = true
    this.#copy.keep(() => this.#record())
  }

  async #record(): Promise<SketchRecoveryRecord> {
    const { serializeScene } = await this.#options.loadTools()
    const { source } = this
    const { elements = [], appState = {}, files = {} } = this.scene ?? {}
    const scene = serializeScene({ elements, appState, files })
    if (!canBeRecovered(scene, elements.length)) throw new Error('This draft exceeds local recovery limits.')
    return {
      version: 1,
      scene,
      updatedAt: Date.now(),
      ...(source && { source: { blob: source, name: source.name, lastModified: source.lastModified } }),
    }
  }

  /** Keeps the drawing now, also for the next opening within this page. */
  async persist(): Promise<void> {
    if (!this.scene || !this.isNeeded || this.#isCompleted) return
    const { memory, currentKey } = this.#options
    const before = this.#copy
    memory.delete(this.#key)
    this.#key = currentKey()
    this.#copy = this.#copyOf(this.#key)
    memory.set(this.#key, { scene: this.scene, source: this.source })
    if (before !== this.#copy) this.#keep()
    if ((await this.#copy.flush()) && before !== this.#copy) await before.end()
  }

  /** The drawing is saved. False: its copy couldn't be removed. */
  complete(): Promise<boolean> {
    this.#isCompleted = true
    this.#options.memory.delete(this.#key)
    return this.#copy.end()
  }
}
