/*
 * Gathers the minimum clearance, obstacles, screw posts and wall openings under one heading. The
 * designer and the design are handed on unchanged, and each section makes its own edits.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { useStore } from 'zustand'
import { Disclosure } from '../../kit/disclosure.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { SizeField } from './inside-size.tsx'
import { Obstacles } from './obstacles.tsx'
import { Openings } from './openings.tsx'
import { ScrewPosts } from './screw-posts.tsx'

/** What stands in the case, and what is cut out of its walls. */
export function SupportsAndOpenings(props: { designer: EnclosureDesigner; design: EnclosureDesign }) {
  const { designer } = props
  // Whether the section is open lives in the designer's store rather than in this component, so it
  // outlasts a remount and other code can open it through `caseDetails`.
  const isOpen = useStore(designer.view, (state) => state.caseDetails)
  return (
    <Disclosure
      label="Supports & openings"
      open={isOpen}
      onToggle={(caseDetails) => designer.set({ caseDetails })}
      className="gap-2"
    >
      <p className="zq-hint">Make room for fixed parts, add board supports or adjust cutouts.</p>
      <div className="w-32">
        <SizeField designer={designer} label="Minimum clearance" of="clearance" min={0} />
      </div>
      <Obstacles {...props} />
      <ScrewPosts {...props} />
      <Openings {...props} />
    </Disclosure>
  )
}
