/*
 * Turns an agent's install text into a guide button, terminal commands and a closing step.
 * `installSteps` splits the text, and the guide opens through the `host` that `useCore` provides.
 * If the split yields no guide, no command and no next step, the text itself is shown instead.
 */
import { useCore } from '../../../data/connection/provider.tsx'
import { installSteps } from '../agents/install-steps.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

/** How to install an agent, from the text that the core service gives about it. */
export function InstallHint({ hint }: { hint: string }) {
  const { host } = useCore()
  // Commands serve as React keys below, so two equal ones would clash. `next` and the raw hint go
  // through `withInlineCode`, whose pattern has a capture group: "Run `x` now" splits into "Run ",
  // "x" and " now", so the pieces at odd indexes are code.
  const { guide, commands, next } = installSteps(hint)
  return (
    <div className="flex flex-col items-start gap-1.5 text-sm text-muted">
      {guide && (
        <Tooltip text={guide}>
          <button
            type="button"
            className="text-accent underline underline-offset-3"
            onClick={() => void host.openExternal(guide)}
          >
            Open installation guide
          </button>
        </Tooltip>
      )}
      {commands.length > 0 && (
        <span>{commands.length > 1 ? 'Install using either command:' : 'Install using your terminal:'}</span>
      )}
      {commands.map((command) => (
        <code
          key={command}
          className="max-w-full overflow-x-auto rounded-sm bg-code px-1.5 py-1 whitespace-pre select-all"
        >
          {command}
        </code>
      ))}
      {next ? (
        <span>Then {withInlineCode(next)}</span>
      ) : (
        commands.length === 0 && !guide && <span>{withInlineCode(hint)}</span>
      )}
    </div>
  )
}

/** What stands between backticks is code. */
const withInlineCode = (text: string) =>
  text.split(/`([^`]*)`/).map((piece, index) => (index % 2 === 0 ? piece : <code key={index}>{piece}</code>))
