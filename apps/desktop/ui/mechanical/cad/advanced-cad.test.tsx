/*
 * Plays the optional CAD installation through in a browser page, from the folded offer to the
 * embedded viewer. The fake host's state answers all read one `runtime` variable, which the
 * download moves from `consent` through `downloading` to `ready`. The test itself ends the
 * download by calling `finish`.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { nullHost } from '../../../bridge/contract/app-host.ts'
import type { CadRuntimeManifest, CadRuntimeState } from '../../../bridge/contract/channels.ts'
import { AdvancedCad } from './advanced-cad.tsx'
import { useCadSession } from './use-cad-session.ts'

const MIB = 1_048_576
const offer = {
  version: '1.2',
  minimumOS: '15.0',
  downloadBytes: 200 * MIB,
  installedBytes: 500 * MIB,
  sourceUrl: 'https://tallvine.example/cad',
} as CadRuntimeManifest

function Screen() {
  const { state, session } = useCadSession('p')
  return <AdvancedCad projectId="p" tree={null} state={state} session={session} />
}

test('the CAD engine is installed on request, and then shows the project', async () => {
  let runtime: CadRuntimeState = { status: 'consent', offer }
  const answer = async () => runtime
  // Replaced when the download is requested; until then a call does nothing.
  let finish = () => {}
  const cadRuntime = {
    cadRuntimeState: answer,
    prepareCadRuntime: answer,
    reconnectCadRuntime: answer,
    deferCadRuntime: answer,
    cancelCadRuntime: answer,
    // Stays open until `finish`, so the progress expected below can't come from this answer: it
    // has to arrive through `cadRuntimeState` while the installation is still waiting.
    downloadCadRuntime: () =>
      new Promise<CadRuntimeState>((resolve) => {
        // 50.5 of 200 MiB are 25.25%, which the panel rounds down to 25%.
        runtime = { status: 'downloading', offer, received: 50.5 * MIB }
        finish = () => resolve((runtime = { status: 'ready' }))
      }),
  }
  const view = { bridgeUrl: '', session: 's', wsUrl: '', uiUrl: 'http://127.0.0.1:1/?session=s', document: 'd' }
  const { options } = coreThat(() => ({ result: { json: view } }), { ...nullHost, cadRuntime })
  await render(<Screen />, options)

  await page.getByText('Advanced CAD editing — optional').click()
  await expect.element(page.getByText('Download 200.0 MiB · Uses 500.0 MiB on disk')).toBeVisible()
  await page.getByRole('button', { name: 'Install CAD bridge' }).click()
  await expect.element(page.getByText('25% · 50.5 MiB downloaded')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Install CAD bridge' })).not.toBeInTheDocument()
  finish()
  await expect.element(page.getByTitle('FreeCAD')).toHaveAttribute('src', view.uiUrl)
})
