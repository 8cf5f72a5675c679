import { sha256 } from '@orvenix/common/node/sha256'
import type { PcbInspectionQuery } from '@orvenix/model/pcb-inspection'
import { randomUUID } from 'node:crypto'
import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import type { RawArtOptions } from '@orvenix/model/artwork/options'
import { artworkBoard } from '../../board/artwork/artwork-board.ts'
import { doubtfulLabels } from '../../board/circuit/board/left-labels.ts'
import { troublesAround } from '../../board/circuit/board/new-troubles.ts'
import { boardSvg } from '../../board/draw/board-svg.ts'
import { inspectBoard } from '../../board/pcb/inspection.ts'
import { canFillZones } from '../../board/pcb/zones/zone-fill.ts'
import { withMovedGround } from '../../board/pcb/zones/moved-ground.ts'
import { partPlaces } from '../../board/pcb/part-places.ts'
import { plugsOf } from '../../board/pcb/plugged.ts'
import { withClearReferences } from '../../board/circuit/board/part-texts.ts'
import { withChanged } from '../../board/pcb/file/last-board.ts'
import { type PartPlacement, placeParts } from '../../board/pcb/file/place.ts'
import { flag } from '../../board/read.ts'
import { designRules } from '../../board/pcb/rules.ts'
import { staleCopper } from '../../board/pcb/copper/stale-copper.ts'
import { partsReader } from '../../board/revisions/compared-parts.ts'
import { RouteRecording } from '../../board/route/route-recording.ts'
import { BoardDraft } from '../../board/route/board-draft.ts'
import { countMissing } from '../../board/route/hard-connections.ts'
import { routedBoard } from '../../board/route/routed-board.ts'
import { withFillsOf } from '../../kicad/zones.ts'
import { inSlices } from '../../base/jobs.ts'
import { type At, bytesOf, type Pcb, readRevision, revisionOf, type Ruled, textOf } from './inputs.ts'

const readParts = partsReader() // knows the revision before, as `readRevision` does

/** Boards that are looked at, changed and routed. */
export const boards = {
  inspectBoard: async ({ sha256, query, ...pcb }: Pcb & { sha256: string; query: PcbInspectionQuery }) =>
    inspectBoard(revisionOf(pcb), sha256, query),

  async placeParts({ placements, settings, ...pcb }: Pcb & Ruled & { placements: PartPlacement[] }) {
    const before = revisionOf(pcb)
    const { data, moved } = placeParts(bytesOf(pcb), placements)
    const references = moved.map(({ reference }) => reference)
    const after = readRevision(data)
    const rules = designRules(after.root, settings)
    const ground = await withMovedGround(data, { before, after }, references, rules)
    const now = readRevision(ground.data)
    const placed = withChanged(ground.data, now, withClearReferences(now, new Set(references)))
    return {
      placed,
      revision: sha256(placed),
      locked: moved.find(({ from }) => flag(from, 'locked'))?.reference,
      unfilled: ground.unfilled,
      troubles: [...(await troublesAround(references, before, now, rules)), ...doubtfulLabels(before, now)],
      ...staleCopper(before, now, references),
    }
  },

  makeArtwork: async ({ image, options }: { image: ArtGrayImage; options: RawArtOptions }) =>
    artworkBoard(image, options),

  partPlaces: async (pcb: Pcb) => partPlaces(revisionOf(pcb)),

  findPlugs: async ({ refs, ...pcb }: Pcb & { refs: string[] }) => plugsOf(revisionOf(pcb), refs),

  listParts: async (pcb: Pcb) => readParts(bytesOf(pcb)),

  /** `left` are the ids of moved parts, and of tracks and vias that these no longer reach. */
  async routeBoard(
    { runId, settings, left, ...pcb }: Pcb & Ruled & { runId: string; left: string[] },
    { signal, progress, line }: At,
  ) {
    const source = textOf(pcb)
    const scene = revisionOf(pcb)
    const recording = new RouteRecording(runId, scene, (written) => line?.(written))
    const { text, laid, ...routed } = await routedBoard(
      source,
      designRules(scene.root, settings),
      randomUUID,
      (steps) => {
        const pass = recording.pass(steps, ({ done, net }) => progress?.(done, `Routing ${net}`))
        return inSlices(pass, signal)
      },
      new Set(left),
    )
    const isChanged = text !== source
    return {
      text,
      routed: { ...routed, tracks: laid.tracks.length, vias: laid.vias.length },
      isChanged,
      canFill: canFillZones(scene),
      result: recording.end({ ...routed, laid, reasons: [...routed.reasons, ...routed.notes] }),
      drawing: boardSvg(readRevision(Buffer.from(text))),
    }
  },

  /** The board as KiCad has filled it, unless that has opened connections. */
  async takeFills({ filled, text }: { filled: string; text: string }) {
    const [own, kicads] = [BoardDraft.of(text), BoardDraft.of(withFillsOf(filled, text))]
    const isWorse = (await countMissing(kicads)) > (await countMissing(own))
    const best = isWorse ? own : kicads
    return { text: best.text(), drawing: boardSvg(best.scene) }
  },
}
