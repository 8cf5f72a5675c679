/*
 * Two tools reach a separate FreeCAD server over HTTP. cadBridge reads its address and token from
 * the environment at each call and gives an object whose ask fetches a path and checks the answer
 * against a schema. The view asks for the health first, takes a live session of the project from
 * it or posts for a new one, and makes addresses for a screen from that. The list of kernels turns
 * a failed request into "not available" instead of an error.
 */
import { sep } from 'node:path'
import { CadKernelTree, QelCadHealth, QelCadSession, QelCadView } from '@orvenix/model/cad-bridge'
import * as z from 'zod'
import { defineTool } from '../tool.ts'

/** The CAD bridge runs FreeCAD for projects. It is a program of its own, which whoever starts the core service names. */
interface Bridge {
  url: string
  ask<T>(path: string, schema: z.ZodType<T>, init?: RequestInit): Promise<T>
}

/**
 * Counts for each request by itself, so a view that has to begin a session may wait twice as long.
 */
const ANSWER_MS = 5000

function cadBridge(signal: AbortSignal): Bridge | undefined {
  const address = process.env['ORVENIX_QEL_CAD_BRIDGE_URL']
  if (!address) return undefined
  const url = new URL(address).origin
  const headers = {
    'content-type': 'application/json',
    authorization: `Bearer ${process.env['ORVENIX_QEL_CAD_BRIDGE_TOKEN'] ?? ''}`,
  }
  return {
    url,
    async ask(path, schema, init) {
      const patience = AbortSignal.any([signal, AbortSignal.timeout(ANSWER_MS)])
      const answer = await fetch(url + path, { ...init, headers, signal: patience }).catch(() => undefined)
      // A caller who gave up gets that as the reason. Without this line it would look like a
      // silent bridge, because the catch above swallows both.
      signal.throwIfAborted()
      if (!answer) throw new Error('The CAD bridge doesn’t answer.')
      if (!answer.ok) throw new Error(`The CAD bridge refuses to help (${answer.status}).`)
      const { success, data } = schema.safeParse(await answer.json().catch(() => undefined))
      if (!success) throw new Error('The CAD bridge gave an answer that nobody understands.')
      return data
    },
  }
}

const LIVE = ['starting', 'running']

export const cadView = defineTool({
  name: 'cad_view',
  toolset: 'cad',
  title: 'Open the project in FreeCAD',
  description: 'Gives the project’s session on the CAD bridge, and begins one if there is none.',
  args: z.object({}),
  answer: QelCadView,
  readOnly: true,
  forScreens: true,
  bare: true,
  async run(_args, { project, signal }) {
    const bridge = cadBridge(signal)
    if (!bridge) throw new Error('No CAD bridge is set up. Cases can be made without one.')
    const { staticDir, sessions } = await bridge.ask('/health', QelCadHealth)
    // The separator keeps a neighbour out: /projects/lamp2/a is not in /projects/lamp.
    const isOurs = ({ path, state }: QelCadSession) =>
      LIVE.includes(state) && (path === project.folder || path?.startsWith(project.folder + sep))
    const session =
      sessions.find(isOurs) ??
      (await bridge.ask('/sessions', QelCadSession, {
        method: 'POST',
        body: JSON.stringify({ path: project.folder }),
      }))
    if (!LIVE.includes(session.state)) throw new Error(session.error || 'FreeCAD couldn’t be started.')
    // An id may hold characters that mean something in a query. Below, http becomes ws and https
    // becomes wss, as just the first four letters are replaced.
    const attached = `session=${encodeURIComponent(session.id)}`
    return {
      bridgeUrl: bridge.url,
      session: session.id,
      wsUrl: `${bridge.url.replace(/^http/, 'ws')}/ws?${attached}`,
      uiUrl: staticDir ? `${bridge.url}/?${attached}` : null,
      document: session.path ?? project.folder,
    }
  },
})

export const cadKernels = defineTool({
  name: 'cad_kernels',
  toolset: 'cad',
  title: 'List the CAD kernels',
  description: 'Tells what can build mechanical parts here.',
  args: z.object({}),
  answer: CadKernelTree,
  readOnly: true,
  forScreens: true,
  async run(_args, { signal }) {
    const health = await cadBridge(signal)
      ?.ask('/health', QelCadHealth)
      .catch(() => undefined)
    const available = health?.ok === true && Boolean(health.serverCommand?.length)
    return { kernels: [{ id: 'freecad', label: 'FreeCAD', available }] }
  },
})
