/*
 * Describes the PCB and schematic behind one board design and drafts questions about them for the
 * agent, without changing a source itself. The row and the two flags select the texts and the main
 * button; everything the user can do goes out through the callbacks. The main button asks about
 * this board only, while the two direction reviews in SyncDetails go through onAsk with everything
 * on show. Below them stand the folder of the source and its declared origin.
 */
import type { InspectedBoardSource } from '@orvenix/model/assembly'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import type { AssemblyReviewRow } from './assembly-review-rows.ts'
import { comparisonText } from './standing.ts'
import { SyncDetails } from './sync-details.tsx'
import { ReviewDesignSources } from './widgets.tsx'

interface Props {
  row: AssemblyReviewRow
  source: InspectedBoardSource | undefined
  hasSchematic: boolean
  /**
   * Has an effect only when the board and the schematic are both there and the sources could be
   * checked; otherwise the status says something more basic.
   */
  isCompared: boolean
  /** Whether nothing is more urgent than the question about the sources. */
  isMainAction: boolean
  /** Nothing can be said of any board now. */
  unavailable: boolean
  /** Drafts a question about this board for the agent. */
  onAskAboutBoard: (question: string) => void
  /** The same with all that is on show. */
  onAsk: (question: string) => void
  onOpenDefinition: () => void
  onOpenSchematic: () => void
}

/**
 * Both direction prompts ask for an explanation or a proposal before anything is applied, because
 * one design may serve several boards and a change to it reaches all of them.
 */
const TO_PCB = (name: string) =>
  `Review updating the PCB of ${name} from its saved schematic. Check source ownership, shared board instances and native tool support, and explain the changes and any native saves before applying them.`
const TO_SCHEMATIC = (name: string) =>
  `Help me update the schematic of ${name} from its saved PCB. First find and compare the exact native sources, and explain missing information and the effects on shared boards. Then propose the changes for my review.`
/**
 * Also covers a missing schematic, since the same prompt is sent by the button when it reads "Find
 * schematic with agent".
 */
const COMPARE = (name: string) =>
  `Compare the saved PCB and schematic of ${name}. If the schematic is missing, find a matching one in the project. Explain any differences before changing sources.`
/**
 * Used when the row has no board, where there is nothing to compare yet.
 */
const RESOLVE = (name: string) => `Review ${name}. Explain missing files, source changes and which boards are affected.`

/** The PCB and the schematic of one board of an assembly. */
export function MemberSources({ row, source, hasSchematic, isCompared, isMainAction, unavailable, ...on }: Props) {
  // The four callbacks are gathered in `on`, which keeps them apart from the values that describe
  // the board.
  const { name, note, board, status, instances } = row
  // The order matters: a failed or running source check outranks all else, then a missing board
  // gives the row's own status, and only then does the schematic count. A board without a
  // schematic therefore reads "Schematic needed for comparison", whatever isCompared says.
  const relation = () => {
    if (unavailable) return 'Source check unavailable'
    if (!board) return status
    return hasSchematic ? comparisonText(isCompared) : 'Schematic needed for comparison'
  }
  return (
    <ReviewDesignSources
      pcb={unavailable ? 'Checking source…' : board ? 'Saved source' : 'Unavailable'}
      schematic={hasSchematic ? 'Saved source' : 'Not added'}
      status={relation()}
      note={
        instances.length > 1
          ? `Shared design · ${instances.length} boards. Review differences before choosing a direction.`
          : 'Review the native sources before choosing a synchronization direction.'
      }
      action={
        <Button
          variant={isMainAction ? 'primary' : 'secondary'}
          size="sm"
          disabled={unavailable}
          onClick={() => on.onAskAboutBoard(board ? COMPARE(name) : RESOLVE(name))}
        >
          <Icon name="sparkles" width={16} height={16} aria-hidden />
          {!board ? 'Resolve source' : hasSchematic ? 'Ask about differences' : 'Find schematic with agent'}
        </Button>
      }
    >
      <SyncDetails
        onReviewPcb={() => on.onAsk(TO_PCB(name))}
        onReviewSchematic={() => on.onAsk(TO_SCHEMATIC(name))}
        actions={
          <>
            <Button variant="ghost" size="sm" disabled={unavailable} onClick={on.onOpenDefinition}>
              Open project definition
            </Button>
            {hasSchematic && (
              <Button variant="ghost" size="sm" disabled={unavailable} onClick={on.onOpenSchematic}>
                Open schematic
              </Button>
            )}
          </>
        }
      >
        <p>
          {name} · {note}
        </p>
        {source?.reason === undefined && <p>{whereabouts(source)}</p> /* else the note gives the reason */}
        <Origin source={source} />
        <p>
          Review the intended source direction with the agent. Matching output receipts do not establish PCB–schematic
          equivalence or assembly compatibility.
        </p>
      </SyncDetails>
    </ReviewDesignSources>
  )
}

function whereabouts(declared: InspectedBoardSource | undefined): string {
  // A folder is named only for a source located in the project. Any other location, and a source
  // that is undefined, gets the request to resolve it.
  return declared?.source.location === 'project'
    ? `Source folder: ${declared.source.directory}`
    : 'Resolve the source before opening its design.'
}

function Origin({ source }: Pick<Props, 'source'>) {
  // The origin is what the source declares about itself; nothing here compares it with the
  // repository, hence "unverified" in the text.
  const origin = source?.source.provenance
  if (!origin) return null
  // Repository and ref may be absent and then leave an empty place between the dots; the path has
  // no such default.
  const { repository = '', ref = '', path } = origin
  return (
    <p className="break-words">
      Declared origin · unverified: {repository} · {ref} · {path}
    </p>
  )
}
