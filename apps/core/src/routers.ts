/*
 * Builds the router catalogue that the user chooses from: a single bundled entry, put together
 * afresh at each call from the current tools and settings.
 */
import type { RouterCatalog, RouterSnapshot } from '@orvenix/model/routers'
import type { Core } from './core.ts'
import { VERSION } from './version.ts'

/** The routers that can be chosen, and the one that the user has pinned. */
export function routerCatalog({ settings, tools }: Pick<Core, 'settings' | 'tools'>): RouterCatalog {
  // The entry stays in the list without this tool, but is then marked as not ready.
  const ready = tools.some(({ name }) => name === 'route_run')
  const gridRouter: RouterSnapshot = {
    id: 'qel_router',
    displayName: 'Grid router',
    description: 'The small router of this core service: it searches a grid on two layers.',
    strengths: ['Small boards', 'Nothing to install'],
    license: 'Part of this application',
    version: VERSION,
    homepage: '',
    install: 'bundled',
    state: 'bundled',
    ready,
    installHint: 'It comes with the application.',
  }
  // A null preference becomes undefined here.
  return { routers: [gridRouter], preferredRouter: settings.get().preferredRouter ?? undefined }
}
