/*
 * Shows the controls around a selection: a bar for the chosen part, a switch between schematic
 * sheets, and a finding's card laid over a board. The three don't depend on one another here:
 * choosing a part or a sheet leaves the drawing as it is.
 */
import { useState } from 'react'
import board from '../../../../core/samples/catalog/orvenix/usb-timer/preview.svg?raw'
import { PartSelectionBar } from '../../drawings/embed/part-selection-bar.tsx'
import { SavedFindingOverlay } from '../../drawings/embed/saved-finding-overlay.tsx'
import { SchematicSheetNav } from '../../drawings/embed/schematic-sheet-nav.tsx'
import { SvgViewer } from '../../drawings/embed/svg-viewer.tsx'
import { svgPointToPercent } from '../../drawings/viewer/svg-geometry.ts'
import { Button } from '../../kit/button.tsx'
import { Section } from '../section.tsx'

/**
 * File and page number both count from 1, so '/Power/' at index 1 becomes page-2.svg with page
 * number 2. The path is what the sheet switch hands back as the choice.
 */
const SHEETS = ['/', '/Power/', '/Timer/'].map((hierarchyPath, index) => ({
  path: `renders/schematic/page-${index + 1}.svg`,
  name: hierarchyPath,
  sha256: '',
  nativeSheet: { identity: hierarchyPath, hierarchyPath, nativePath: 'board.kicad_sch', pageNumber: index + 1 },
}))
/**
 * In the drawing's own coordinates. The card's detail text repeats the numbers by hand, so both
 * have to be changed together.
 */
const FOUND = { x: 112, y: 76 }

/**
 * The overlay draws nothing until the viewer has a box, because the point can be turned into
 * percentages only against one.
 */
export default function Selection() {
  // Null means that no part is selected. In this example the bar's focus action clears the
  // selection just as its clear action does.
  const [reference, setReference] = useState<string | null>('U1')
  // Starts on the second sheet, so there is one before it and one after it to move to.
  const [sheet, setSheet] = useState(SHEETS[1]?.path)
  const clear = () => setReference(null)
  return (
    <Section
      title="Selected parts and findings"
      note="SelectableSvgViewer shows the selected part in all views of a board. A finding's card keeps to the half of the drawing where its marker isn't."
    >
      <PartSelectionBar
        reference={reference}
        references={['R1', 'U1']}
        onSelect={setReference}
        onClear={clear}
        onFocus={clear}
      />
      <SchematicSheetNav sheets={SHEETS} selected={sheet} busy={false} onSelect={setSheet} />
      <div className="h-120 w-full rounded-lg border border-border">
        <SvgViewer
          svg={board}
          fitLabel="Fit board"
          overlay={(box) =>
            box && (
              <SavedFindingOverlay
                description="Clearance violation (required 0.2 mm; actual 0.071 mm)"
                detail="112.000, 76.000 mm · Pad 1 [+5V] of F1 on F.Cu"
                point={FOUND}
                position={svgPointToPercent(box, FOUND)}
                outside={false}
                focusKey="found"
                canFocus={() => false}
                onDismiss={() => {}}
              >
                <Button size="sm">Ask about finding</Button>
              </SavedFindingOverlay>
            )
          }
        />
      </div>
    </Section>
  )
}
