import { SchematicFocusAnswer } from '@orvenix/model/schematic-focus'
import { type BoardWork, Declined } from './board-work.ts'

/** Finds the part; the page then goes there by itself. */
export async function showOnSchematic({ turn, call }: BoardWork, [name = '']: string[]): Promise<void> {
  const reference = name.toUpperCase()
  const find = async (sheet = {}) => SchematicFocusAnswer.parse(await call('schematic_focus', { reference, ...sheet }))
  let found = await find()
  if ('focusChoices' in found) {
    const { sheets, expectedHierarchyRevision } = found.focusChoices
    const names = sheets.map(({ hierarchyPath }) => hierarchyPath)
    const chosen = sheets[names.indexOf(await turn.ask(`${reference} stands on several sheets. Which one?`, names))]
    if (!chosen) throw new Declined(`${reference} doesn't stand on such a sheet.`)
    found = await find({ sheetIdentity: chosen.identity, expectedHierarchyRevision })
  }
  if ('focus' in found) turn.say(`It stands on the sheet \`${found.focus.sheet?.hierarchyPath ?? '/'}\`.`)
}
