/*
 * Shows the kit's form controls side by side in a grid of three columns, in their usual, small,
 * disabled and failed forms. Number, colour, slider and drop fields are controlled: their value
 * comes from state here and each change goes back into it. The plain inputs, selects, checkboxes
 * and radios keep their own value in the browser.
 */
import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { ColorField } from '../../kit/fields/color-field.tsx'
import { DropZone } from '../../kit/fields/drop-zone.tsx'
import { Field, FieldGroup, Input, Select, Textarea } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import { Slider } from '../../kit/fields/slider.tsx'
import { Section } from '../section.tsx'

/**
 * Field wraps a single control, while FieldGroup puts one label over several, as for the position,
 * the layers and the connectors. The two connector radios share a name, which is what lets the
 * browser keep just one of them chosen.
 */
export default function Fields() {
  // Starts inside the limits given to the field, 0.1 to 2000. A new start value should stay
  // between them.
  const [length, setLength] = useState(240)
  // Three number fields share this object, so each handler copies it and replaces one key. Setting
  // X to 40 gives x 40, y 23, angle 90; without the copy the other two values would be lost.
  const [place, setPlace] = useState({ x: 35.2, y: 23, angle: 90 })
  const [ink, setInk] = useState('#f4efd8')
  // Feeds the slider twice: as the number, and as the text with its unit, so 25 reads "25 mm". The
  // slider's upper end is 60.
  const [lift, setLift] = useState(25)
  // Undefined until a file arrives, and the drop zone then shows its prompt. Only the name of the
  // first file is kept, so dropping several shows one. An empty list gives undefined, which brings
  // the prompt back.
  const [file, setFile] = useState<string>()
  return (
    <Section
      title="Fields"
      note="A label above, a hint or what is wrong below. Units, icons and buttons stand inside the frame."
    >
      <div className="grid w-full grid-cols-3 gap-x-6 gap-y-5">
        <Field label="Project name" hint="A new project folder will be created here.">
          <Input placeholder="e.g. USB sensor" />
        </Field>
        <Field label="File name" error="This name is taken.">
          <Input defaultValue="board.kicad_pcb" />
        </Field>
        <NumberField label="Cable length" value={length} onChange={setLength} min={0.1} max={2000} />
        <FieldGroup label="Position">
          <div className="grid grid-cols-3 gap-1.5">
            <NumberField
              label="X"
              letter="X"
              unit=""
              size="sm"
              value={place.x}
              onChange={(x) => setPlace({ ...place, x })}
            />
            <NumberField
              label="Y"
              letter="Y"
              unit=""
              size="sm"
              value={place.y}
              onChange={(y) => setPlace({ ...place, y })}
            />
            <NumberField
              label="Rotation"
              letter="∠"
              unit="°"
              size="sm"
              step={1}
              value={place.angle}
              onChange={(angle) => setPlace({ ...place, angle })}
            />
          </div>
        </FieldGroup>
        <Field label="Search">
          <Input
            type="search"
            size="sm"
            defaultValue="c12 clearance"
            before={<Icon name="search" width={14} height={14} aria-hidden />}
          />
        </Field>
        <ColorField label="Ink colour" size="sm" value={ink} onChange={setInk} />
        <Field label="Layer">
          <Select className="w-full">
            <option>Top copper</option>
            <option>Bottom copper</option>
          </Select>
        </Field>
        <Field label="Folder">
          <Input
            mono
            defaultValue="~/boards/usb-timer"
            after={
              <Button variant="ghost" size="sm">
                Choose…
              </Button>
            }
          />
        </Field>
        <Field label="Folder">
          <Input defaultValue="~/boards/usb-timer" disabled />
        </Field>
        <FieldGroup label="Layers">
          <div className="flex gap-4">
            <CheckBox label="Silk" defaultChecked />
            <CheckBox label="Mask" />
            <CheckBox label="Paste" disabled />
          </div>
        </FieldGroup>
        <FieldGroup label="Which connector?">
          <label className="flex items-center gap-2">
            <input type="radio" name="connector" defaultChecked />
            USB-C, side entry
          </label>
          <label className="flex items-center gap-2">
            <input type="radio" name="connector" />
            USB-C, top entry
          </label>
        </FieldGroup>
        <Slider
          label="Explode lid"
          className="self-center"
          max={60}
          value={lift}
          valueText={`${lift} mm`}
          onChange={setLift}
        />
        <Textarea aria-label="Wishes" rows={3} placeholder="Tell me what you prefer…" />
        <DropZone
          label={file ?? 'Drop a KiCad board'}
          overLabel="Drop the board to open it"
          accept=".kicad_pcb"
          onFiles={([first]) => setFile(first?.name)}
        />
      </div>
    </Section>
  )
}

/**
 * Everything but the label goes straight to the native input, which then keeps its own checked
 * state. The label element wraps the input, so a press on the text toggles it too.
 */
function CheckBox({ label, ...rest }: { label: string; defaultChecked?: boolean; disabled?: boolean }) {
  return (
    <label className="flex items-center gap-2">
      <input type="checkbox" {...rest} />
      {label}
    </label>
  )
}
