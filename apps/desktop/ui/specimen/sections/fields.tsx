import { Input, Select, Textarea } from '../../kit/field.tsx'
import { Section } from '../section.tsx'

export default function Fields() {
  return (
    <Section title="Fields" note="A label above, a hint or what is wrong below.">
      <div className="grid w-full grid-cols-3 items-start gap-x-6 gap-y-5">
        <Input aria-label="Project name" placeholder="e.g. USB sensor" />
        <Input aria-label="Folder" defaultValue="~/boards/usb-timer" disabled />
        <Select aria-label="Layer">
          <option>Top copper</option>
          <option>Bottom copper</option>
        </Select>
        <Textarea aria-label="Wishes" rows={3} placeholder="Tell me what you prefer…" />
        <div className="flex gap-4">
          <label className="flex items-center gap-2">
            <input type="checkbox" defaultChecked />
            Silk
          </label>
          <label className="flex items-center gap-2">
            <input type="checkbox" />
            Mask
          </label>
        </div>
        <div className="grid gap-1.5">
          <label className="flex items-center gap-2">
            <input type="radio" name="connector" defaultChecked />
            USB-C, side entry
          </label>
          <label className="flex items-center gap-2">
            <input type="radio" name="connector" />
            USB-C, top entry
          </label>
        </div>
      </div>
    </Section>
  )
}
