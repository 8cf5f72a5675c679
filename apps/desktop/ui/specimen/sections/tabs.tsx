/*
 * Renders the specimen section for Tabs with three independent lists: two in the default look, one
 * of them with icons, and an underlined one across the full width. Each list is controlled: its
 * value lives in state here and comes back through onChange.
 */
import { useState } from 'react'
import { Tabs } from '../../kit/bars/tabs.tsx'
import { Section } from '../section.tsx'

/**
 * `as const` keeps the ids as literals, so the state below accepts only ids that are in the list.
 */
const OUTPUTS = [
  { id: 'library', label: 'Library' },
  { id: 'models', label: 'Models & video' },
  { id: 'files', label: 'Export files' },
] as const

const VIEWS = [
  { id: 'pcb', label: '2D', icon: 'pcb' },
  { id: 'model', label: '3D', icon: 'cube' },
  { id: 'schematic', label: 'Schematic', icon: 'schematic' },
] as const

const PANES = [
  { id: 'parts', label: 'Parts' },
  { id: 'checks', label: 'Checks (3)' },
] as const

export default function TabLists() {
  const [output, setOutput] = useState<(typeof OUTPUTS)[number]['id']>('library')
  const [view, setView] = useState<(typeof VIEWS)[number]['id']>('pcb')
  const [pane, setPane] = useState<(typeof PANES)[number]['id']>('checks')
  return (
    <Section title="Tabs" note="Pills switch a view, the underline divides a panel.">
      <Tabs tabs={OUTPUTS} value={output} onChange={setOutput} />
      <Tabs tabs={VIEWS} value={view} onChange={setView} />
      <Tabs tabs={PANES} value={pane} onChange={setPane} variant="underline" className="w-full" />
    </Section>
  )
}
