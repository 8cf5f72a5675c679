import { counted, enumerated } from '@orvenix/common/counted'
import type { RoutedNets } from '@orvenix/model/route-runs'
import { type BoardWork, route } from './board-work.ts'
import { agrees, bulleted } from './wording.ts'

const APPLY = 'Apply it'
const KEEP = 'Keep the board as it is'

/** Routes the board, shows what has come out, and saves it when the user wants that. */
export async function routeBoard(work: BoardWork): Promise<void> {
  const { say, ask, supervised } = work.turn
  const { apply, ...routed } = await route(work)
  if (!routed.changed) return say(`Nothing to route.${leftOpen(routed)}`)
  say(`${done(routed)}${leftOpen(routed)}\n\n![The routed board](<${routed.drawing}>)`)
  // In a supervised chat the approval of the next call asks the same.
  let answer = supervised || agrees(await ask('Apply this routing?', [APPLY, KEEP]))
  while (answer === undefined) answer = agrees(await ask('Apply this routing? Yes or no?', [APPLY, KEEP]))
  if (!answer) return say('The saved board stays as it was.')
  const { notes } = await apply()
  say(['The routed board is saved.', ...notes].join(' '))
}

function done({ complete, open, tracks, vias, lifted }: RoutedNets): string {
  const laid = [tracks > 0 && counted(tracks, 'track'), vias > 0 && counted(vias, 'via')].filter(
    (part) => part !== false,
  )
  return [
    laid.length > 0 && `${enumerated(laid)} for ${enumerated([...complete, ...open])}.`,
    lifted > 0 &&
      `${counted(lifted, 'old track')} ${lifted === 1 ? 'was' : 'were'} in the way of pads or new tracks and ${lifted === 1 ? 'is' : 'are'} gone.`,
    laid.length + lifted === 0 && 'No track was missing, but filled areas had to be fitted to the board.',
  ]
    .filter(Boolean)
    .join(' ')
}

/** How many reasons for open nets an answer holds. */
const REASONS = 8

function leftOpen({ open, reasons, shorts }: RoutedNets): string {
  const parted = shorts.map((parts) => ` The pads of ${parts} lie on each other: move one of them.`).join('')
  if (open.length === 0) return parted || ' Every net is joined.'
  return `${parted} Nets that are still open: ${enumerated(open)}.\n\n${bulleted(reasons, REASONS)}`
}
