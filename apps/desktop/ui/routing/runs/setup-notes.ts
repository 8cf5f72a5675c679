import type { Routing } from './routing.ts'

type Setup = Pick<Routing, 'routers' | 'router' | 'project' | 'scopeReady' | 'hasPcb'>

/** Why the chosen router can't be used; null when it can, or when nobody knows the routers. */
export function routerNote({ routers, router }: Pick<Setup, 'routers' | 'router'>): string | null {
  if (!routers.data || router?.disabled === false) return null
  if (routers.isFetching) return 'Checking router availability…'
  return router?.hint || 'Choose an available router.'
}

/** What a run will do, or what it lacks. */
export function boardNote({ project, scopeReady, hasPcb }: Pick<Setup, 'project' | 'scopeReady' | 'hasPcb'>): string {
  if (project.isError) return 'Project files could not be read.'
  if (!scopeReady || project.isFetching) return 'Checking saved PCB…'
  if (!hasPcb) return 'Add a saved PCB in Board before starting routing.'
  return 'Routing creates a candidate and keeps the saved PCB. Review the result, then choose whether to apply it.'
}
