import { WORKSPACE_AREAS, type WorkspaceArea, type WorkspaceView } from '../state/areas.ts'

/** Further words by which users look for a view. */
const ALIASES: Record<string, string> = {
  'boards:pcb': 'pcb layout placement position rotate resize board dimensions',
  'boards:placement': 'edit placement arrange parts footprint replace resize dimensions reserved areas draft unrouted',
  'boards:schematic': 'schematic circuit sheets',
  'boards:cinema': 'route board router cinema playback',
  'parts:bom': 'bill of materials bom parts shopping list off-board items quantities',
  'outputs:files':
    'export gerbers drill fabrication zip bom csv pick and place component placement dxf layers solder stencil laser cut lightburn download files',
  'outputs:renders': 'render board renders images pictures saved outputs gallery',
  'outputs:3d': '3d glb stl obj model export download product video render make movie animation mp4 webm gif',
  'review:updates': 'review updates sync freshness stale source changes',
  'review:drc': 'run drc run erc electrical design rule checks findings',
  'review:diff': 'diff changes compare revisions visual comparison history',
  'review:comments': 'pin pins comments discussion questions answers',
  'files:notes': 'project notes requirements decisions',
}

/** What the palette compares a query with to find the view. */
export function workspaceViewSearchTerms(area: WorkspaceArea, view: WorkspaceView): string {
  const label = WORKSPACE_AREAS.find(({ id }) => id === area)?.label
  return `${label} ${view.label} ${ALIASES[`${area}:${view.tab}`] ?? ''}`
}
