/*
 * Follows one small board through finding, tinting and hiding its parts. The steps share the same
 * meshes and build on each other: the tint is taken off before visibility is tested.
 */
import { BoxGeometry, Group, Mesh, MeshStandardMaterial } from 'three'
import { expect, test } from 'vitest'
import { BoardComponentVisibility, modelPartReference, ModelPartTint, nativeModelParts } from './model-parts.ts'

const material = new MeshStandardMaterial({ color: '#333333' })
/**
 * All boxes share one material, so a tint that changed it in place would colour the board too.
 */
const box = (userData: Record<string, unknown> = {}) =>
  Object.assign(new Mesh(new BoxGeometry(), material), { userData })

test('a part is found by its reference, coloured by itself, and left out of a bare board', () => {
  const [board, legs, hidden] = [box({ nativeBoardSurface: 'board_PCB' }), box(), box()]
  // Has to come before `BoardComponentVisibility` is built, which remembers each mesh's visibility
  // at that moment.
  hidden.visible = false
  const part = Object.assign(new Group(), { userData: { nativeComponentName: 'U1' } }).add(legs, hidden)
  const empty = Object.assign(new Group(), { userData: { nativeComponentName: 'R1' } })
  const model = new Group().add(board, part, empty)

  const parts = nativeModelParts(model, ['R1', 'U1', 'U2'])
  expect([...parts.keys()]).toEqual(['U1']) // R1 has no body
  expect(modelPartReference(legs, parts)).toBe('U1')
  expect(modelPartReference(board, parts)).toBeNull()

  const tint = new ModelPartTint()
  // Two, because hidden meshes are tinted as well.
  expect(tint.apply(parts.get('U1')!)).toBe(2)
  expect(legs.material).not.toBe(material)
  expect(board.material).toBe(material)
  // Tinting nothing still takes off the previous tint.
  expect(tint.apply([])).toBe(0)
  expect(legs.material).toBe(material)

  const components = new BoardComponentVisibility(model)
  components.setAssembled(false)
  expect([board.visible, legs.visible]).toEqual([true, false])
  components.setAssembled(true)
  expect([legs.visible, hidden.visible]).toEqual([true, false])
  new BoardComponentVisibility(part).setAssembled(false) // no board, so no parts of one
  expect(legs.visible).toBe(true)
})
