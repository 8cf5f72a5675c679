import type { MemberBoard } from '../../routing/runs/run-arguments.ts'
import { stencilThicknessMm } from '../../state/ui-store.ts'

export const stencilArguments = (projectId: string, thicknessMm: unknown, member?: MemberBoard | null) => ({
  projectId,
  ...member,
  thicknessMm: stencilThicknessMm(thicknessMm),
})

/** The preset brings the values for its material; `settings` may replace each of them. */
export const laserStencilArguments = (
  projectId: string,
  settings: { preset: string } = { preset: 'mylar-uv' },
  member?: MemberBoard | null,
) => ({ projectId, ...member, ...settings })
