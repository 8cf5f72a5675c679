/*
 * Turns the known routers into entries for a picker, with a default entry first that leaves the
 * choice open. Usability and the automatic order come from the label helpers, so the picker and
 * the state labels judge a router alike. A recorded run is matched to its entry by id, with one
 * old name translated.
 */
import type { RouterCatalog, RouterSnapshot } from '@orvenix/model/routers'
import { automaticRouters, isEngine, notReadyNote, routerUsable } from './router-labels.ts'

/** Leaves the choice to the core service. It is never sent. */
export const DEFAULT_ROUTER = 'default'

export interface RouterOption {
  id: string
  label: string
  disabled: boolean
  hint: string
  /** Why it is off. */
  note?: string
}

export function routerPickerOptions(
  routers: readonly RouterSnapshot[],
  preferredId?: RouterCatalog['preferredRouter'],
): RouterOption[] {
  const preferred = routers.find(({ id }) => id === preferredId)
  const automatic = automaticRouters(routers)
  // The default works if the preferred router is usable or, failing that, one of the automatic
  // ones is.
  const isReady = (preferred && routerUsable(preferred)) || automatic.some(routerUsable)
  const fallback = automatic.map(({ displayName }) => displayName).join(' → ') || 'none'
  // The arrow appears only for a preferred router that is known but not usable; an unknown id is
  // shown as it is.
  const choice = !preferredId
    ? fallback
    : (preferred?.displayName ?? preferredId) +
      (preferred && !routerUsable(preferred) ? ` not ready → ${fallback}` : '')
  return [
    {
      id: DEFAULT_ROUTER,
      label: `Default (${choice})`,
      disabled: !isReady,
      hint: isReady
        ? 'Leave unset so routing keeps the current automatic default.'
        : 'No automatic router is available. Check the PCB backend and router settings.',
    },
    ...routers.filter((router) => !isEngine(router)).map(optionFor),
  ]
}

function optionFor(router: RouterSnapshot): RouterOption {
  const { id, displayName: label, runtime, strengths, description, installHint } = router
  if (routerUsable(router)) return { id, label, disabled: false, hint: strengths[0] ?? description }
  // The runtime's reason counts only when the runtime is reported as not ready and the reason is
  // not empty; otherwise the install hint is shown.
  const hint = (runtime?.ready === false && runtime.reason) || installHint
  return { id, label, disabled: true, hint, note: notReadyNote(router) }
}

/** "capacity" is the name that older runs give the "qel_router". */
export const optionOfRun = (options: readonly RouterOption[], router: string | undefined): RouterOption | undefined =>
  options.find(({ id }) => id === (router === 'capacity' ? 'qel_router' : router))
