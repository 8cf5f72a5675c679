/*
 * Shows a chosen footprint with its picture, sizes, verdict and a table of pads. The parent
 * computes the comparison and passes it in, so nothing is compared here except the pad rows. With
 * a target and a candidate, the new footprint is drawn over the old one; without a target, the
 * panel describes a footprint that is simply added.
 */
import type { PlacementPart } from '../geometry/board/session.ts'
import { fmt } from '../screen/numbers.ts'
import { type FootprintComparison, padRows } from './comparison.ts'
import { FootprintPicture } from './footprint-picture.tsx'
import type { FootprintChoice } from './footprint-choice.ts'

interface Props {
  choice: FootprintChoice
  /**
   * Undefined when a footprint is added instead of replaced.
   */
  target: PlacementPart | undefined
  /** Of the choice with the target. */
  comparison: FootprintComparison | null
}

/** The chosen footprint, over the one that it would replace. */
export function ComparisonPanel({ choice, target, comparison }: Props) {
  // Null when the comparison failed with an error. Then the picture falls back to the choice's own
  // part without an overlay, sizes and pad table are left out, and the error text still shows.
  const candidate = comparison?.candidate
  return (
    <section aria-label="Chosen footprint" className="zq-footprint-comparison">
      <h3 className="text-base wrap-anywhere">{target ? `${target.ref} → ${choice.title}` : choice.title}</h3>
      <FootprintPicture
        part={candidate ?? choice.part}
        previous={candidate ? target : undefined}
        className="h-36 w-full flex-none rounded-md bg-bg p-2"
      />
      {comparison?.candidate && (
        <>
          <p className="zq-hint">Blue: current · Orange: new · Dots: pin 1</p>
          <p className="text-sm">
            {sizeText(comparison.oldSize)} → {sizeText(comparison.newSize)} mm
          </p>
        </>
      )}
      {comparison && (
        <p role="status" className={comparison.compatible ? 'text-sm text-success' : 'text-sm text-danger'}>
          {comparison.error ?? 'Numbered pads match. Nets will be retained.'}
        </p>
      )}
      {target && candidate && <PadTable target={target} candidate={candidate} />}
      {!target && (
        <p className="text-sm">
          New pad pattern · no electrical connections. Add at the board center, or drag a library card onto the board.
        </p>
      )}
      <p className="zq-hint">
        Matching pad numbers and dimensions do not prove electrical compatibility. Check pin 1 and the datasheet. The
        schematic is unchanged.
      </p>
    </section>
  )
}

const sizeText = (size: readonly number[]) => size.map(fmt).join(' × ')

/**
 * The rows cover the numbers of both footprints. A pad that only the new one has is listed as
 * Unconnected and Present, one that only the old one has as Missing. Each number occurs once, so
 * it can serve as the key.
 */
const PadTable = ({ target, candidate }: { target: PlacementPart; candidate: PlacementPart }) => (
  <table className="zq-table">
    <thead>
      <tr>
        <th>Pad</th>
        <th>Current net</th>
        <th>New pad</th>
      </tr>
    </thead>
    <tbody>
      {padRows(target.pads, candidate.pads).map(({ number, net, isPresent }) => (
        <tr key={number}>
          <td className="zq-ref">{number}</td>
          <td className="zq-ref">{net}</td>
          <td className={isPresent ? '' : 'text-danger'}>{isPresent ? 'Present' : 'Missing'}</td>
        </tr>
      ))}
    </tbody>
  </table>
)
