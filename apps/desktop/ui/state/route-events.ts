import type { RouteSink } from '../../data/connection/events.ts'

let player: RouteSink | undefined

/** Passes on what routing runs tell. The page starts without their player, which enters itself here once it is loaded. */
export const routeEvents: RouteSink = {
  ingest: (line) => player?.ingest(line),
  setDone: (result) => player?.setDone(result),
}

export function playRouteEvents(sink: RouteSink): void {
  player = sink
}
