/*
 * Asks the user before the manager downloads the runtime, and passes the answer on. A request
 * reads the manager's state, puts the question if there is something to offer, and then calls
 * download or defer. Cancelling in between raises a counter, which turns a late yes into a no. The
 * text of the question comes from confirmDownload.
 */
import { createSharedTask } from '@orvenix/common/tasks'
import type { CadRuntimeManifest, CadRuntimeState } from '../../bridge/contract/channels.ts'
import type { Shell } from '../shell/shell.ts'
import type { CadRuntimeManager } from './runtime-manager.ts'

type Manager = Pick<CadRuntimeManager, 'state' | 'download' | 'defer' | 'cancel'>

/** Puts a question before the download: nothing that large is fetched without the user's yes. */
export class CadRuntimeConsent {
  readonly #manager: Manager
  readonly #confirm: (offer: CadRuntimeManifest) => Promise<boolean>
  readonly #asking = createSharedTask<CadRuntimeState>()
  /** A yes given to a question that was cancelled meanwhile no longer counts. */
  #generation = 0

  constructor(manager: Manager, confirm: (offer: CadRuntimeManifest) => Promise<boolean>) {
    this.#manager = manager
    this.#confirm = confirm
  }

  /** Returns when the runtime is installed or the user has said no. */
  request(): Promise<CadRuntimeState> {
    return this.#asking(async () => {
      const state = this.#manager.state()
      // Without an offer there is nothing to ask, and a runtime that is ready or on its way needs
      // no question.
      if (!state.offer || ['ready', 'downloading', 'verifying'].includes(state.status)) return state
      // Noted before the question is awaited: if it is 0 here and cancel makes it 1 meanwhile, a
      // yes no longer matches and ends in defer.
      const generation = this.#generation
      const agreed = await this.#confirm(state.offer)
      return agreed && generation === this.#generation ? this.#manager.download() : this.#manager.defer()
    })
  }

  cancel(): void {
    this.#generation++
    this.#manager.cancel()
  }
}

export async function confirmDownload(shell: Pick<Shell, 'ask'>, offer: CadRuntimeManifest): Promise<boolean> {
  // 157,286,400 bytes become "150.0 MiB". The exact count stands beside it, since this one is
  // rounded.
  const mebibytes = (bytes: number) => `${(bytes / 1_048_576).toFixed(1)} MiB`
  const answer = await shell.ask({
    title: 'Download CAD runtime?',
    message: 'May Tallvine download and install its FreeCAD CAD runtime?',
    detail: [
      `Version ${offer.version}`,
      `Platform: Apple Silicon Mac (ARM64), macOS ${offer.minimumOS} or later`,
      `Download ${mebibytes(offer.downloadBytes)} (${offer.downloadBytes} bytes)`,
      `Installed ${mebibytes(offer.installedBytes)} (${offer.installedBytes} bytes)`,
      `From ${offer.sourceUrl}`,
      'The signed runtime is cached outside the app. The local core restarts to enable CAD. PCB works without it.',
    ].join('\n'),
    buttons: ['Later', 'Download and install'],
    defaultId: 0,
    cancelId: 0,
  })
  // The position of 'Download and install' among the buttons; 'Later', at 0, is the default and
  // the cancel choice.
  return answer === 1
}
