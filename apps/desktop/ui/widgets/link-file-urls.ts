import { basename } from '../kit/file-kinds.ts'

/** What this module needs of a node in a tree of parsed Markdown. */
interface Node {
  type: string
  value?: string
  url?: string
  children?: Node[]
}

const NOT_INSIDE = ['link', 'linkReference', 'definition']
const FILE_URL = /(?<=^|[\s(])file:\/\/[^\s)<]+(?=$|[\s).,;!?])/gm

/** Makes links of the file addresses that agents write into their texts. What stands in code or in a link stays as it is. */
export const linkBareFileUrls = () => linkInside

function linkInside(parent: Node): void {
  parent.children = parent.children?.flatMap((node) => {
    if (node.type === 'text') return linked(node)
    if (!NOT_INSIDE.includes(node.type)) linkInside(node)
    return node
  })
}

function linked(node: Node): Node | Node[] {
  const text = node.value ?? ''
  const urls = text.match(FILE_URL)
  if (!urls) return node
  const around = text.split(FILE_URL).map((value) => ({ type: 'text', value }))
  return around.flatMap((before, index) => {
    const url = urls[index]
    return url === undefined ? before : [before, { type: 'link', url, children: [{ type: 'text', value: label(url) }] }]
  })
}

function label(url: string): string {
  try {
    return decodeURIComponent(basename(new URL(url).pathname)) || url
  } catch {
    return url
  }
}
