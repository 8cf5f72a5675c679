import { hasDrawing, type Scene, type SceneTools } from './scene.ts'
import type { SketchRecoveryStore } from './recovery-store.ts'
import { SCENE_TYPE, sketchRecoverySignature } from './sketch-files.ts'

/** Written when the pen has rested for so long, … */
const REST_MS = 350
/** … and now and then while it doesn't: a long stroke or quick writing is to survive a crash as well. */
const LONGEST_MS = 1000

/** What the page remembers of drawings that aren't saved, from one opening of the sketch pad to the next. */
export interface SketchMemory {
  /** By recovery key. */
  scenes: Map<string, { scene: Scene; source: File | null }>
  /** When the drafts were written that this page has written or read. Any other comes from another window. */
  knownDrafts: Set<number>
  /** Keys of drawings that this device doesn't hold as they are now: with the page they would be lost. */
  atRisk: Set<string>
}

export const createSketchMemory = (): SketchMemory => ({
  scenes: new Map(),
  knownDrafts: new Set(),
  atRisk: new Set(),
})

interface Options {
  memory: SketchMemory
  store: SketchRecoveryStore
  loadTools: () => Promise<SceneTools>
  /** Where the draft belongs. It changes when saving has made a project for it. */
  currentKey: () => string
  onStatus: (status: string) => void
  /** Another window has drawn on the same sketch. */
  onMerged: (scene: Scene) => void
}

/** Keeps the drawing of an open sketch pad on this device until it is saved. */
export class KeptDraft {
  scene: Scene | null = null
  /** The imported drawing, to be saved as it is. */
  source: File | null = null
  /** There is a drawing worth keeping. */
  isNeeded = false
  readonly #options: Options
  readonly #initialKey: string
  #isCompleted = false
  /** Every change, write and save counts: a write that is no longer the latest says nothing. */
  #revision = 0
  #signature = sketchRecoverySignature([])
  #timer: ReturnType<typeof setTimeout> | undefined
  #waitingSince: number | null = null

  constructor(options: Options) {
    this.#options = options
    this.#initialKey = options.currentKey()
  }

  /** Finds what the page remembers. */
  recall(): boolean {
    const remembered = this.#options.memory.scenes.get(this.#initialKey)
    if (!remembered) return false
    this.#take(remembered.scene, remembered.source)
    this.isNeeded = remembered.source !== null || hasDrawing(remembered.scene)
    void this.persist()
    return true
  }

  /** Finds what an earlier page has left on this device. */
  async recover(): Promise<boolean> {
    const { store, loadTools, memory } = this.#options
    const kept = await store.read(this.#initialKey)
    if (!kept) return false
    const { loadScene } = await loadTools()
    const scene = await loadScene(sceneFile(kept.scene))
    memory.knownDrafts.add(kept.updatedAt)
    const { blob, name, lastModified } = kept.source ?? {}
    this.#take(scene, blob && name ? new File([blob], name, { type: SCENE_TYPE, lastModified }) : null)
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
    this.#schedule()
    this.remember()
  }

  /** The canvas reports every change, also of the view alone: that isn't worth a write. */
  changed(scene: Scene): void {
    this.scene = scene
    const signature = sketchRecoverySignature(scene.elements)
    if (signature === this.#signature) return
    this.#signature = signature
    this.#schedule()
  }

  #schedule(): void {
    if (this.#isCompleted) return
    this.isNeeded = true
    this.#options.memory.atRisk.add(this.#initialKey)
    this.#revision++
    this.#options.onStatus('Keeping local draft…')
    clearTimeout(this.#timer)
    this.#waitingSince ??= Date.now()
    const longest = this.#waitingSince + LONGEST_MS - Date.now()
    this.#timer = setTimeout(() => void this.persist(), Math.max(0, Math.min(REST_MS, longest)))
  }

  /** Calls off the write that is due. */
  hold(): void {
    this.#revision++
    clearTimeout(this.#timer)
    this.#waitingSince = null
  }

  async persist(): Promise<void> {
    if (this.#isCompleted || !this.isNeeded || !this.scene) return
    this.hold()
    const ticket = this.#revision
    const { loadTools, currentKey, memory, store, onStatus } = this.#options
    try {
      const { serializeScene } = await loadTools()
      await this.mergeOthers()
      if (this.#isCompleted) return

      const key = currentKey()
      const { source } = this
      const updatedAt = Date.now()
      memory.knownDrafts.add(updatedAt)
      await store.write(key, {
        version: 1,
        scene: serializeScene(this.scene),
        updatedAt,
        ...(source && { source: { blob: source, name: source.name, lastModified: source.lastModified } }),
      })
      if (key !== this.#initialKey) await this.#remove(this.#initialKey)
      if (ticket !== this.#revision) return
      memory.atRisk.delete(this.#initialKey)
      onStatus('Draft kept on this device · Save and attach to add it to the project.')
    } catch {
      if (!this.#isCompleted) onStatus('Could not keep a recovery copy. Save and attach before reloading or quitting.')
    }
  }

  /** Adds what another window has drawn on the same sketch since. Without this, the last one to write would win. */
  async mergeOthers(): Promise<void> {
    const { store, currentKey, loadTools, memory, onMerged } = this.#options
    const other = await store.read(currentKey()).catch(() => null)
    if (!other || !this.scene || memory.knownDrafts.has(other.updatedAt)) return
    memory.knownDrafts.add(other.updatedAt)
    const { loadScene, mergeScenes } = await loadTools()
    const drawn = await loadScene(sceneFile(other.scene)).catch(() => null)
    if (!drawn) return
    this.scene = mergeScenes(this.scene, drawn)
    this.#signature = sketchRecoverySignature(this.scene.elements)
    onMerged(this.scene)
  }

  /** Keeps the drawing for the next opening within this page. */
  remember(): void {
    if (!this.scene || !this.isNeeded || this.#isCompleted) return
    const { memory, currentKey } = this.#options
    memory.scenes.delete(this.#initialKey)
    memory.scenes.set(currentKey(), { scene: this.scene, source: this.source })
  }

  /** The drawing is saved. What another window has drawn since then stays. */
  async complete(): Promise<void> {
    this.#isCompleted = true
    this.hold()
    const { memory, currentKey } = this.#options
    const keys = new Set([this.#initialKey, currentKey()])
    for (const key of keys) {
      memory.scenes.delete(key)
      memory.atRisk.delete(key)
    }
    for (const key of keys) await this.#remove(key)
  }

  async #remove(key: string): Promise<void> {
    const { memory, store } = this.#options
    const kept = await store.read(key).catch(() => null)
    if (!kept || memory.knownDrafts.has(kept.updatedAt)) await store.remove(key)
  }
}

const sceneFile = (scene: string) => new Blob([scene], { type: SCENE_TYPE })
