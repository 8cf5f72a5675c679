import type { Body } from './body.ts'
import { type Edge, difference, flatFaces, unit, type Vector } from './flat-faces.ts'

/**
 * The file that CAD programs edit (STEP, AP214). Triangles in one plane become one face, so that its edges can be picked; round
 * surfaces stay as many narrow planes.
 */
export function stepFile(name: string, bodies: Body[], madeAt: string): string {
  const lines: string[] = []
  const add = (entity: string) => `#${lines.push(`#${lines.length + 1}=${entity};`)}`
  const text = (value: string) => `'${value.replace(/[^ -~]/g, '?').replaceAll("'", "''")}'`
  const list = (items: string[]) => `(${items.join(',')})`
  const real = (value: number) => {
    const rounded = String(Math.round(value * 1e5) / 1e5 || 0)
    return /[.e]/.test(rounded) ? rounded.replace('e', 'E') : `${rounded}.`
  }
  const point = (at: Vector) => add(`CARTESIAN_POINT('',${list(at.map(real))})`)
  const direction = (to: Vector) => add(`DIRECTION('',${list(to.map(real))})`)

  const solids = bodies.map((body) => {
    const places = body.points.map(point)
    const vertices = places.map((place) => add(`VERTEX_POINT('',${place})`))
    const edges = new Map<string, string>()
    /** Both faces at an edge share it: one of them runs along it, the other against it. */
    const orientedEdge = ([from, to]: Edge) => {
      const [a, b] = [Math.min(from, to), Math.max(from, to)]
      const key = `${a} ${b}`
      let edge = edges.get(key)
      if (!edge) {
        const along = unit(difference(body.points[b]!, body.points[a]!))
        const line = add(`LINE('',${places[a]},${add(`VECTOR('',${direction(along)},1.)`)})`)
        edge = add(`EDGE_CURVE('',${vertices[a]},${vertices[b]},${line},.T.)`)
        edges.set(key, edge)
      }
      return add(`ORIENTED_EDGE('',*,*,${edge},${from === a ? '.T.' : '.F.'})`)
    }
    const faces = flatFaces(body).map(({ normal, loops }) => {
      const [start] = loops[0]![0]!
      const [next] = loops[0]![1]!
      const across = unit(difference(body.points[next]!, body.points[start]!))
      const plane = add(
        `PLANE('',${add(`AXIS2_PLACEMENT_3D('',${places[start]},${direction(normal)},${direction(across)})`)})`,
      )
      const bounds = loops.map((loop, index) => {
        const way = add(`EDGE_LOOP('',${list(loop.map(orientedEdge))})`)
        return add(`${index === 0 ? 'FACE_OUTER_BOUND' : 'FACE_BOUND'}('',${way},.T.)`)
      })
      return add(`ADVANCED_FACE('',${list(bounds)},${plane},.T.)`)
    })
    return add(`MANIFOLD_SOLID_BREP(${text(body.name)},${add(`CLOSED_SHELL('',${list(faces)})`)})`)
  })

  const units = [
    add('(LENGTH_UNIT()NAMED_UNIT(*)SI_UNIT(.MILLI.,.METRE.))'),
    add('(NAMED_UNIT(*)PLANE_ANGLE_UNIT()SI_UNIT($,.RADIAN.))'),
    add('(NAMED_UNIT(*)SI_UNIT($,.STERADIAN.)SOLID_ANGLE_UNIT())'),
  ]
  const accuracy = add(`UNCERTAINTY_MEASURE_WITH_UNIT(LENGTH_MEASURE(1.E-4),${units[0]},'distance_accuracy_value','')`)
  const context = add(
    `(GEOMETRIC_REPRESENTATION_CONTEXT(3)GLOBAL_UNCERTAINTY_ASSIGNED_CONTEXT((${accuracy}))GLOBAL_UNIT_ASSIGNED_CONTEXT(${list(units)})REPRESENTATION_CONTEXT('',''))`,
  )
  const origin = add(`AXIS2_PLACEMENT_3D('',${point([0, 0, 0])},${direction([0, 0, 1])},${direction([1, 0, 0])})`)
  const shape = add(`ADVANCED_BREP_SHAPE_REPRESENTATION('',${list([origin, ...solids])},${context})`)
  const application = add("APPLICATION_CONTEXT('automotive_design')")
  add(`APPLICATION_PROTOCOL_DEFINITION('international standard','automotive_design',2000,${application})`)
  const product = add(
    `PRODUCT(${text(name)},${text(name)},'',(${add(`PRODUCT_CONTEXT('',${application},'mechanical')`)}))`,
  )
  add(`PRODUCT_RELATED_PRODUCT_CATEGORY('part',$,(${product}))`)
  const version = add(`PRODUCT_DEFINITION_FORMATION('','',${product})`)
  const design = add(
    `PRODUCT_DEFINITION('design','',${version},${add(`PRODUCT_DEFINITION_CONTEXT('part definition',${application},'design')`)})`,
  )
  add(`SHAPE_DEFINITION_REPRESENTATION(${add(`PRODUCT_DEFINITION_SHAPE('','',${design})`)},${shape})`)

  const head = [
    'ISO-10303-21;',
    'HEADER;',
    "FILE_DESCRIPTION((''),'2;1');",
    `FILE_NAME(${text(name)},${text(madeAt.replace('Z', ''))},(''),(''),'','','');`,
    "FILE_SCHEMA(('AUTOMOTIVE_DESIGN { 1 0 10303 214 1 1 1 1 }'));",
    'ENDSEC;',
    'DATA;',
  ]
  return [...head, ...lines, 'ENDSEC;', 'END-ISO-10303-21;', ''].join('\n')
}
