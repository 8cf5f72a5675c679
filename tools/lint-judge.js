/** How receipts and reports call the revision of what they were made from. */
const REVISIONS = ['sourceSha256', 'pcbRevision', 'schematicRevision']

const MESSAGE =
  'Whether a saved file still holds is decided in model/standing.ts: ask doubtsAbout or checkStanding there, or the screens will contradict each other.'

/**
 * As far as it matters here.
 * @typedef {{ name?: string, object?: Node, property?: Node, expression?: Node }} Node
 * @typedef {{ operator: string, left: Node, right: Node }} Comparison
 */

/**
 * The names on the way to a value, such as "receipt.pcbRevision.sha256".
 * @param {Node | undefined} node
 * @returns {string[]}
 */
const namesOf = (node) =>
  node ? [...namesOf(node.expression ?? node.object), ...namesOf(node.property), ...(node.name ? [node.name] : [])] : []

/** Refuses comparisons by which somebody would judge saved files himself. Whether there is a revision at all may be asked. */
export default {
  meta: { name: 'judge' },
  rules: {
    'one-judge': {
      /** @param {{ report: (found: { node: Comparison, message: string }) => void }} context */
      create: (context) => ({
        /** @param {Comparison} node */
        BinaryExpression(node) {
          const sides = [namesOf(node.left), namesOf(node.right)]
          const isOfTwo = sides.every(([name = 'undefined']) => name !== 'undefined')
          const isNamed = sides.flat().some((name) => REVISIONS.includes(name))
          if (/^[!=]==?$/.test(node.operator) && isOfTwo && isNamed) context.report({ node, message: MESSAGE })
        },
      }),
    },
  },
}
