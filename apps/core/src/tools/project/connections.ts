/*
 * Keeps which parts of different boards connect, and tells when a board has changed since somebody
 * last looked. A link stores its two ends, optional pairs of pins and a baseline of both parts;
 * the list compares that baseline with the boards as they are now, and a review replaces it. The
 * tools that add, set pins or review first find both parts on their boards, so they fail if one is
 * gone. None of them writes to a board.
 */
import { randomBytes } from 'node:crypto'
import { PartLinkList, PartLinkSuggestions } from '@orvenix/model/board-workspace'
import { PcbPath } from '@orvenix/model/paths'
import { PartEndpoint, PartLink, PartPinPair } from '@orvenix/model/part-links'
import { sameEndpoint } from '@orvenix/model/pin-map'
import * as z from 'zod'
import { type Plug, pluggedNote } from '../../board/pcb/plugged.ts'
import type { ComparedPart } from '../../board/revisions/compared-parts.ts'
import { timestamp } from '../../base/clock.ts'
import { declaredLinks } from '../../part-links/declared-links.ts'
import { linkStates, partAt, suggestedLinks } from '../../part-links/link-states.ts'
import { baselineOf, changesSince } from '../../part-links/part-baseline.ts'
import { addLink, changeLink, joinSameParts, linkNamed, removeLink, savedLinks } from '../../part-links/saved-links.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import type { Project, ReadableProject } from '../../projects/project.ts'
import { defineTool } from '../tool.ts'

const toolset = 'connections'

const end = PartEndpoint.describe('A part by its reference, and its board by its name or file.')
const boardPath = PcbPath.describe('By its name or file.')
const pins = z
  .array(PartPinPair)
  .max(2000)
  .describe('Which pin of the first part meets which pin of the second one; [] for none stated.')
const id = PartLink.shape.id.describe('The id of a connection, as "connection_list" gives it.')

/**
 * Besides wording an end, this is the key by which plugsAt stores a plug and the list finds it
 * again, so both must use it.
 */
const endOf = ({ boardPath, ref }: PartEndpoint) => `${ref} of ${boardPath}`

export const connectionList = defineTool({
  name: 'connection_list',
  toolset,
  title: 'List the connections between boards',
  description:
    "Lists which parts of the project's boards connect, pin by pin, and what has changed about them since somebody has looked. Pins are compared by the names of their nets, and of a pin header and its socket, where the boards come to lie.",
  args: z.object({}),
  answer: PartLinkList,
  forAgents: async ({ links, declared, problems = [] }, { project }) => {
    const plugs = await plugsAt(project, links)
    return (
      [
        ...links.map(({ id: link, a, b, state, reasons, check, pins: joined = [] }) => {
          // Equal nets are told once: pins 2 and 2 on SDA read "2=2 (SDA)", and "2=2 (SDA / SCL)"
          // if the second is on SCL.
          const pairs = check.rows.map((row) => `${row.a}=${row.b} (${[...new Set([row.aNet, row.bNet])].join(' / ')})`)
          const [from, to] = [a, b].map((one) => plugs.get(endOf(one)))
          // The note needs the plugs of both ends. If either wasn't found, the line simply goes
          // without it.
          const plugged = from && to && pluggedNote(from, to, joined)
          return [`${link}: ${endOf(a)} ↔ ${endOf(b)}`, state, ...reasons, pairs.join(', '), plugged]
            .filter(Boolean)
            .join(' | ')
        }),
        ...declared.map(({ a, b, source }) => `${endOf(a)} ↔ ${endOf(b)} | declared by the ${source}, without pins`),
        ...problems,
      ].join('\n') || 'There are no connections.'
    )
  },
  readOnly: true,
  async run(_args, { project }) {
    const links = await savedLinks(project)
    const { declared, problems } = await declaredLinks(project)
    return {
      links: await linkStates(project, links),
      declared: declared.filter((link) => !links.some((saved) => joinSameParts(saved, link))),
      problems,
    }
  },
})

export const connectionSuggest = defineTool({
  name: 'connection_suggest',
  toolset,
  title: 'Find possible connections',
  description: 'Finds connectors of two boards that share names of signals and are not connected yet.',
  args: z.object({ boardA: boardPath, boardB: boardPath, limit: z.int().min(1).max(100).default(20) }),
  answer: PartLinkSuggestions,
  forAgents: ({ suggestions }) =>
    suggestions
      .map(({ a, b, sharedNets }) => `${endOf(a)} ↔ ${endOf(b)}: ${sharedNets.map(({ net }) => net).join(', ')}`)
      .join('\n') || 'No connectors share names of signals.',
  readOnly: true,
  async run({ boardA, boardB, limit }, { project }) {
    // The saved links are handed along so that parts already connected aren't suggested again.
    const found = await suggestedLinks(project, boardA, boardB, await savedLinks(project))
    return { suggestions: found.slice(0, limit) }
  },
})

export const connectionAdd = defineTool({
  name: 'connection_add',
  toolset,
  title: 'Connect two parts',
  description:
    "Saves that two parts of the project's boards connect, such as a connector and its mate. Changes no board.",
  args: z.object({ a: end, b: end, pins: pins.default([]) }),
  answer: z.object({ link: PartLink }),
  forAgents: ({ link }) => `Connected ${endOf(link.a)} with ${endOf(link.b)}: ${link.id}`,
  summary: ({ a, b }) => `Connect ${a.ref} with ${b.ref}`,
  async run({ a, b, pins: pairs }, { project }) {
    // Checked before any board is read, as it takes only the two ends.
    if (sameEndpoint(a, b)) throw new Error('A part cannot connect to itself.')
    const parts = await partsOfLink(project, { a, b })
    // Both parts have been found by now, so an error here is about a pin and not about a missing
    // part.
    checkPins(parts, pairs)
    const time = timestamp()
    const link: PartLink = {
      id: `lnk_${randomBytes(6).toString('hex')}`,
      a,
      b,
      ...(pairs.length > 0 && { pins: pairs }),
      createdAt: time,
      reviewedAt: time,
      baseline: { a: baselineOf(parts.a), b: baselineOf(parts.b) },
    }
    await addLink(project, link)
    return { link }
  },
})

export const connectionSetPins = defineTool({
  name: 'connection_set_pins',
  toolset,
  title: 'Set the pins of a connection',
  description: 'Replaces which pins of two connected parts meet.',
  args: z.object({ id, pins }),
  answer: z.object({}),
  summary: ({ id: named, pins: pairs }) =>
    `Replace the pins of the connection ${named}: ${pairs.map(({ a, b }) => `${a} = ${b}`).join(', ') || 'none'}`,
  async run({ id: named, pins: pairs }, { project }) {
    // The link is looked up for its ends, and the new pairs are checked against the parts as they
    // are now. An empty list passes and clears the pins.
    checkPins(await partsOfLink(project, linkNamed(await savedLinks(project), named)), pairs)
    // The baseline and the time of review stay as they were, so changes that wait for a review
    // aren't settled by new pins.
    await changeLink(project, named, { pins: pairs })
    return {}
  },
})

export const connectionReview = defineTool({
  name: 'connection_review',
  toolset,
  title: 'Mark a connection as reviewed',
  description: 'Saves that somebody has looked at a connection since its boards have changed, and found it right.',
  args: z.object({
    id,
    reasons: z.array(z.string()).optional().meta({ description: 'What was seen to have changed.', forScreens: true }),
  }),
  answer: z.object({}),
  summary: ({ id: named }) => `Mark the connection ${named} as reviewed`,
  async run({ id: named, reasons }, { project }) {
    const link = linkNamed(await savedLinks(project), named)
    const { a, b } = await partsOfLink(project, link)
    // Compared with the boards as they are at this moment, which may be later than what the caller
    // has seen.
    const changes = [...changesSince(link.baseline.a, a), ...changesSince(link.baseline.b, b)]
    // Without `reasons` everything is accepted. With them, each present change must be among them:
    // if only "J7 has moved" was seen while pin 2 has changed its net too, the review is refused.
    // An empty list therefore passes only if nothing has changed.
    const unseen = reasons && changes.find((reason) => !reasons.includes(reason))
    if (unseen) throw new Error(`Something else has changed meanwhile: ${unseen}. Look at it again.`)
    // Taken from the same reading of the parts that was compared above, so no change can slip into
    // the baseline unchecked.
    const baseline = { a: baselineOf(a), b: baselineOf(b) }
    await changeLink(project, named, { baseline, reviewedAt: timestamp() })
    return {}
  },
})

export const connectionRemove = defineTool({
  name: 'connection_remove',
  toolset,
  title: 'Remove a connection',
  description: 'Forgets that two parts connect. Changes no board.',
  args: z.object({ id }),
  answer: z.object({}),
  summary: ({ id: named }) => `Forget the connection ${named}`,
  // No board is read here, so a link can be forgotten even when its parts or boards are gone.
  async run({ id: named }, { project }) {
    await removeLink(project, named)
    return {}
  },
})

/** The parts of all connections, by what `endOf` calls them. Boards that can't be read have told why. */
async function plugsAt(project: Project, links: Pick<PartLink, 'a' | 'b'>[]): Promise<Map<string, Plug>> {
  const ends = links.flatMap(({ a, b }) => [a, b])
  // The Set has each board read once, however many links end on it, and the boards are read side
  // by side.
  const found = [...new Set(ends.map(({ boardPath }) => boardPath))].map(async (boardPath) => {
    const refs = ends.flatMap((one) => (one.boardPath === boardPath ? [one.ref] : []))
    const data = await project.read(boardPath).catch(() => undefined)
    // A board that can't be read or searched gives no plugs instead of an error, so the list still
    // appears, without notes for its links.
    const plugs = data ? await inWorker('findPlugs', { data, refs }, new AbortController().signal).catch(() => []) : []
    return plugs.map(([ref, plug]): [string, Plug] => [endOf({ boardPath, ref }), plug])
  })
  return new Map((await Promise.all(found)).flat())
}

async function partsOfLink(project: ReadableProject, { a, b }: Pick<PartLink, 'a' | 'b'>) {
  // The first end is looked up first, so if both parts are missing, the error tells of `a`.
  return { a: await partAt(project, a), b: await partAt(project, b) }
}

/** A pin that a part doesn't have would stand in the list for ever, and join nothing. */
function checkPins(parts: Record<'a' | 'b', ComparedPart>, pairs: PartPinPair[]): void {
  for (const side of ['a', 'b'] as const) {
    const { ref, pins: known } = parts[side]
    // Pins are compared by name, as text. With J7 having pins 1 to 3, the pair a "1", b "9" passes
    // on the side of J1 and then fails with "J7 has no pin 9."
    const names = new Set(known.map(([pin]) => pin))
    const unknown = pairs.find((pair) => !names.has(pair[side]))
    if (unknown) throw new Error(`${ref} has no pin ${unknown[side]}.`)
  }
}
