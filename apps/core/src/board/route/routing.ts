import type { Point } from '@orvenix/common/polygons'

export interface RoutedTrack {
  net: string
  layer: string
  points: Point[]
  width: number
}

export interface RoutedVia {
  net: string
  x: number
  y: number
  size: number
  drill: number
}

export interface RoutedCopper {
  tracks: RoutedTrack[]
  vias: RoutedVia[]
}

/** A moment of the work, with all copper that the router has laid by then. */
export interface RouteStep extends RoutedCopper {
  kind: 'attempt' | 'connection'
  net: string
  /** The pad from which the connection goes out, and the one to which it leads unless that is a filled zone. */
  from: Point
  to: Point
  /** Whether the connection stands. */
  routed: boolean
  /** How much of the work is done, from 0 to 1. Lifted connections count anew. */
  done: number
}

export interface Routing extends RoutedCopper {
  /** The nets that weren't whole before, and those of them that still aren't. */
  nets: string[]
  open: string[]
}
