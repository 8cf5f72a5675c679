/*
 * Draws an agent's mark as an inline SVG in the current text colour. The caller's props are spread
 * last, so they override the size, the class and the rest.
 */
import type { AgentId } from '@orvenix/model/agents'
import type { SVGProps } from 'react'

/**
 * Filled by the even-odd rule, which leaves nested outlines as holes. An agent id without a mark
 * is a type error.
 */
const MARKS: Record<AgentId, string> = {
  claude:
    'M12 2a10 10 0 1 0 0 20 10 10 0 0 0 0-20Zm0 3a7 7 0 1 1 0 14 7 7 0 0 1 0-14Zm0 4a3 3 0 1 0 0 6 3 3 0 0 0 0-6Z',
  codex: 'M3 4h8v16H3Zm10 0h8v16h-8ZM5.5 6.5v11h3v-11Zm10 0v11h3v-11Z',
  cursor: 'M7 3h10v2.6h-3.7v12.8H17V21H7v-2.6h3.7V5.6H7Z',
  grok: 'M12 2l10 10-10 10L2 12Zm0 4.4L6.4 12l5.6 5.6 5.6-5.6Z',
}

/** An agent's mark. */
export const AgentLogo = ({ agentId, ...rest }: SVGProps<SVGSVGElement> & { agentId: AgentId }) => (
  <svg
    viewBox="0 0 24 24"
    width={18}
    height={18}
    fill="currentColor"
    fillRule="evenodd"
    className="flex-none"
    aria-hidden
    focusable={false}
    {...rest}
  >
    <path d={MARKS[agentId]} />
  </svg>
)
