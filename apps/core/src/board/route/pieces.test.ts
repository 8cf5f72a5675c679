import { expect, test } from 'vitest'
import { readBoard } from '../pcb/scene.ts'
import { joinedCopper } from './joints.ts'
import { CutCopper } from './pieces.ts'
import { finished } from './work.ts'

test('a track that is cut into pieces hangs together with an area only where it lies on it', async () => {
  // The area has two arms, left and right, which are joined above the room only.
  const scene = readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal))
    (zone (net "A") (layer "F.Cu") (filled_polygon (layer "F.Cu")
      (pts (xy 0 0) (xy 20 0) (xy 20 20) (xy 18 20) (xy 18 2) (xy 2 2) (xy 2 20) (xy 0 20))))
    (segment (start 1 15) (end 10 15) (width 0.2) (layer "F.Cu") (net "A"))
    (segment (start 10 15) (end 10 5) (width 0.2) (layer "F.Cu") (net "A")))`)
  const joined = await finished(joinedCopper(scene))
  const { copper, joints } = new CutCopper(joined, { minX: -1, minY: 10, maxX: 21, maxY: 21 })
  const area = copper.find(({ kind }) => kind === 'zone')!
  const onArea = joints.get(area)!.map(({ outlines }) => outlines[0]!.points[0])
  expect([copper.length > 10, onArea.every((start) => start![0] < 2.2), onArea.length > 0]).toEqual([true, true, true])
})
