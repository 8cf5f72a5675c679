import { isConnector } from '@orvenix/model/pin-map'
import type { BoardPart } from './scene.ts'

/** By the names of KiCad's footprints, and of those that others draw. */
const CONNECTOR = /connector|pin_?header|pin_?socket|receptacle|terminal_?block|USB[-_\d]|HDMI|RJ-?\d\d|JST|Jack|BNC/i

/** An "X1" is as often a crystal, and libraries of connectors hold points to measure at. */
export const NO_CONNECTOR = /Crystal|Oscillator|Resonator|TestPoint/i

/** Whether another board or a cable may be plugged in here. Not every maker calls it J1. */
export const isConnectorPart = ({ ref, footprint }: Pick<BoardPart, 'ref' | 'footprint'>): boolean =>
  (isConnector(ref) || CONNECTOR.test(footprint)) && !NO_CONNECTOR.test(footprint)
