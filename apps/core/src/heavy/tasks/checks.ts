import { checkParity } from '../../board/checks/check-parity.ts'
import { checkPcb } from '../../board/checks/check-pcb.ts'
import { checkSchematic } from '../../board/checks/check-schematic.ts'
import { chosenSeverities } from '../../board/checks/findings.ts'
import { designRules } from '../../board/pcb/rules.ts'
import type { BoardScene } from '../../board/pcb/scene.ts'
import { offBoardFindings } from '../../board/checks/part-findings.ts'
import { inSlices } from '../../base/jobs.ts'
import { type At, type Pcb, type Ruled, sceneOf, schematicOf } from './inputs.ts'

/** Checks of boards and schematics. */
export const checks = {
  async checkBoard(
    { settings, ownRules, compares, ...pcb }: Pcb & Ruled & { ownRules?: string; compares: boolean },
    at: At,
  ) {
    const scene = sceneOf(pcb)
    const chosen = chosenSeverities(settings, 'drc')
    const rules = designRules(scene.root, settings, ownRules)
    const { violations, unconnected } = await inSlices(checkPcb(scene, rules), at.signal)
    const { differences, unread } = await comparison(compares, scene, settings, at)
    const findings = {
      violations: chosen(violations),
      unconnected_items: chosen(unconnected),
      schematic_parity: chosen(differences),
    }
    return { findings, unread }
  },

  async checkSheets({ settings }: Ruled, at: At) {
    const chosen = chosenSeverities(settings, 'erc')
    return checkSchematic(await schematicOf(at, settings), settings).map(({ sheet, violations }) => ({
      path: sheet.hierarchyPath,
      uuid_path: `/${sheet.identity}`,
      violations: chosen(violations),
    }))
  },

  /**
   * What KiCad's own check lacks: the parts beside the board, and how it fits the schematic. KiCad compares the names of nets
   * there, which each of its versions makes up in another way.
   */
  async completeCheck({ settings, compares, ...pcb }: Pcb & Ruled & { compares: boolean }, at: At) {
    const scene = sceneOf(pcb)
    const chosen = chosenSeverities(settings, 'drc')
    const { differences, unread } = await comparison(compares, scene, settings, at)
    return { offBoard: chosen(offBoardFindings(scene)), schematic_parity: chosen(differences), unread }
  },
}

/** How the board differs from its schematic, and what of that couldn't be read. */
async function comparison(isWanted: boolean, scene: BoardScene, settings: unknown, at: At) {
  const schematic = isWanted ? await schematicOf(at, settings) : undefined
  return {
    differences: schematic ? checkParity(scene, schematic) : [],
    unread: schematic?.issues.map(({ detail }) => detail) ?? [],
  }
}
