import type { PlacementPart } from '../board/session.ts'
import type { PartPose } from './results.ts'

export const poseOf = ({ x, y, angle }: PlacementPart): PartPose => [x, y, angle]

/** Where all parts of a session or a unit stand. */
export const poses = ({ parts }: { parts: PlacementPart[] }): PartPose[] => parts.map(poseOf)

export function restore({ parts }: { parts: PlacementPart[] }, before: PartPose[]): void {
  for (const [index, part] of parts.entries()) [part.x, part.y, part.angle] = before[index]!
}
