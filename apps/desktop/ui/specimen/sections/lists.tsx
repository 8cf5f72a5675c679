/*
 * Shows the kit's tree and list with small data, with ten thousand entries, and in their empty,
 * loading and failed states. The data is built once when the module loads, and small functions
 * outside the components tell the kit how to get a key, a text, children and a row from an item.
 * Three wrappers hold the state that the kit leaves to its user: what is open, what is chosen and
 * where a menu stands.
 */
import { useState } from 'react'
import { IconButton } from '../../kit/button.tsx'
import { ContextMenu, MenuItem } from '../../kit/popups/context-menu.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Icon } from '../../kit/icon.tsx'
import { List } from '../../kit/lists/list.tsx'
import type { ListState } from '../../kit/lists/list-state.tsx'
import { Tree } from '../../kit/lists/tree.tsx'
import type { Point } from '../../kit/lists/use-rows.ts'
import { Section } from '../section.tsx'

/**
 * Hides the browser's global File type within this module. An entry without files is a leaf.
 */
interface File {
  path: string
  name: string
  kind: string
  files?: File[]
}

/**
 * The name is what follows the last slash: 'docs/wiring.png' gives 'wiring.png'. For 'docs'
 * lastIndexOf returns -1, so the slice starts at 0 and keeps the whole path. The files key is
 * added only when a list is given, so leaves don't carry it.
 */
const file = (path: string, kind: string, files?: File[]): File => ({
  path,
  name: path.slice(path.lastIndexOf('/') + 1),
  kind,
  ...(files && { files }),
})

/**
 * Paths are the keys of the tree, so each has to be unique across all levels, not just within its
 * folder.
 */
const FILES = [
  file('docs', 'Folder', [file('docs/quick-start.pdf', 'PDF'), file('docs/wiring.png', 'PNG')]),
  file('exports', 'Folder', [file('exports/gerbers', 'Folder', [file('exports/gerbers/front.gbr', 'GBR')])]),
  file('board.kicad_pcb', 'PCB'),
  file('board.kicad_sch', 'SCH'),
]

/**
 * 100 folders with 99 files each make 100 + 9,900 = 10,000 entries, the number the tree's label
 * promises.
 */
const MANY_FILES = Array.from({ length: 100 }, (_, sheet) =>
  file(
    `sheet-${sheet + 1}`,
    'Folder',
    Array.from({ length: 99 }, (_file, part) => file(`sheet-${sheet + 1}/part-${part + 1}.step`, 'STEP')),
  ),
)

interface Part {
  reference: string
  value: string
  side: string
}

const PARTS: Part[] = [
  { reference: 'C1', value: '10u', side: 'F' },
  { reference: 'C2', value: '100n', side: 'F' },
  { reference: 'R1', value: '5k1', side: 'Locked' },
  { reference: 'R2', value: '5k1', side: 'F' },
  { reference: 'U1', value: 'ATtiny85-20S', side: 'F' },
]

/**
 * The letter repeats every six entries and the long value every seven. Index 7 gives 'C8' with the
 * supplier text, index 8 gives 'L9' with '100n'. The running number keeps the references unique,
 * which matters because they are the keys.
 */
const MANY_PARTS = Array.from({ length: 10_000 }, (_, index): Part => ({
  reference: `${'RCLDQU'[index % 6]}${index + 1}`,
  value: index % 7 ? '100n' : 'Saved supplier ID: C283540',
  side: 'F',
}))

/**
 * These accessors stand outside the components, so the kit gets the same functions on each render.
 */
const keyOfFile = ({ path }: File) => path
const nameOfFile = ({ name }: File) => name
/**
 * Returns undefined for a leaf, as its files key is absent.
 */
const filesIn = ({ files }: File) => files
const referenceOf = ({ reference }: Part) => reference

const fileRow = ({ name, kind }: File) => (
  <>
    <span className="truncate">{name}</span>
    <small>{kind}</small>
  </>
)

const partRow = ({ reference, value, side }: Part) => (
  <>
    <span className="zq-ref w-12">{reference}</span>
    {value}
    <small>{side}</small>
  </>
)

/**
 * The second line is left out for '100n'. In the long list one part in seven therefore has two
 * lines and the rest have one, which puts rows of unequal content next to each other.
 */
const twoLines = ({ reference, value }: Part) => (
  <span className="zq-lines">
    <b>{reference}</b>
    {value !== '100n' && <small>{value}</small>}
  </span>
)

/**
 * Drawn as the tools of a row. The title carries the reference, as in 'Delete C1', so that the
 * buttons can be told apart by name.
 */
const visibility = ({ reference }: Part) => (
  <IconButton title={`Delete ${reference}`} size="xs">
    <Icon name="trash" width={14} height={14} />
  </IconButton>
)

/**
 * Keeps open folders and the shown file by path, not by object. The opened list counts only on the
 * first render; after that, folding alone changes the set.
 */
function FileTree({ label, roots, opened }: { label: string; roots: readonly File[]; opened: readonly File[] }) {
  // Each fold builds a new set instead of changing this one, because React skips the update when
  // it gets the same object back.
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set(opened.map(keyOfFile)))
  // Names a row in the small tree. The big tree has no such path, so nothing there is chosen until
  // a file is opened.
  const [shown, setShown] = useState('board.kicad_pcb')
  return (
    <Tree
      label={label}
      className="zq-card h-56 w-full p-1.5"
      roots={roots}
      keyOf={keyOfFile}
      textOf={nameOfFile}
      childrenOf={filesIn}
      open={open}
      onFold={({ path }, isOpen) =>
        setOpen(isOpen ? new Set(open).add(path) : new Set([...open].filter((other) => other !== path)))
      }
      chosen={[shown]}
      onOpen={({ path }) => setShown(path)}
    >
      {fileRow}
    </Tree>
  )
}

/**
 * Allows several chosen rows at once; the list hands back the full array of keys, which replaces
 * the old one.
 */
function PartList({ label, parts }: { label: string; parts: readonly Part[] }) {
  // Both data sets contain R1: the small one by hand, the large one as its first entry.
  const [chosen, setChosen] = useState(['R1'])
  return (
    <List
      label={label}
      className="zq-card h-56 w-full p-1.5 text-sm [--zq-row:26px]"
      items={parts}
      keyOf={referenceOf}
      textOf={referenceOf}
      several
      chosen={chosen}
      onChoose={setChosen}
    >
      {partRow}
    </List>
  )
}

/**
 * Starts with nothing chosen and adds a button and a context menu to each row. Without the several
 * flag that the component list sets.
 */
function ToolList({ label, parts }: { label: string; parts: readonly Part[] }) {
  const [chosen, setChosen] = useState<string[]>([])
  // The part and the point are stored together, so the menu can't have a place without a part.
  // Null means closed, and both the menu's own close request and its single item set it back.
  const [menu, setMenu] = useState<(Point & { part: Part }) | null>(null)
  return (
    <>
      <List
        label={label}
        className="zq-card h-56 w-full p-1.5"
        items={parts}
        keyOf={referenceOf}
        textOf={referenceOf}
        chosen={chosen}
        onChoose={setChosen}
        onMenu={(part, at) => setMenu({ part, ...at })}
        tools={visibility}
      >
        {twoLines}
      </List>
      {menu && (
        <ContextMenu x={menu.x} y={menu.y} onClose={() => setMenu(null)}>
          <MenuItem onClick={() => setMenu(null)}>Show {menu.part.reference} on the board</MenuItem>
        </ContextMenu>
      )}
    </>
  )
}

/**
 * Each state is spread onto a list without items, so what appears comes from the state alone. The
 * label is also the React key.
 */
const STATES: [label: string, state: ListState][] = [
  ['Empty list', { empty: <EmptyState title="No parts yet">Save a schematic to see its parts.</EmptyState> }],
  ['List that loads', { loading: 'Reading parts…' }],
  ['List that failed', { failed: { title: 'Could not load parts', onRetry: () => {} } }],
]

/**
 * The small tree starts with only its first folder open. The large one starts with all folders
 * open, so that its 10,000 entries are all unfolded at once.
 */
export default function Lists() {
  return (
    <Section
      title="Lists and trees"
      note="One tab stop each. Arrow keys and letters move, Enter opens, Space chooses, Tab goes on to the tools of a row."
    >
      <div className="grid w-full grid-cols-3 gap-4">
        <FileTree label="Files" roots={FILES} opened={FILES.slice(0, 1)} />
        <PartList label="Components" parts={PARTS} />
        <ToolList label="Parts of the case" parts={PARTS} />
        <FileTree label="10,000 files" roots={MANY_FILES} opened={MANY_FILES} />
        <PartList label="10,000 components" parts={MANY_PARTS} />
        <ToolList label="10,000 parts with tools" parts={MANY_PARTS} />
        {STATES.map(([label, state]) => (
          <List
            key={label}
            label={label}
            className="zq-card w-full"
            items={[]}
            keyOf={referenceOf}
            textOf={referenceOf}
            {...state}
          >
            {partRow}
          </List>
        ))}
      </div>
    </Section>
  )
}
