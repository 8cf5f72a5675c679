/*
 * Offers slash commands while the draft holds nothing but a slash and the beginning of a name. The
 * commands pass three filters in turn: the draft's text, whether the project can be finished by an
 * agent, and the tools in the manifest. Choosing one writes it into the draft, which also ends the
 * suggestions.
 */
import { useShallow } from 'zustand/react/shallow'
import { useToolManifest } from '../../../data/accessors/service.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { draftText } from './composer-draft.ts'
import { type SlashCommand, slashSuggestions } from './slash-commands.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

interface Props {
  draftKey: string
  /** Whether the project is one that an agent can finish by itself. */
  offersFinishIt: boolean
  onChoose: () => void
}

/** The commands that the draft may be about to name. */
export function SlashSuggestions({ draftKey, offersFinishIt, onChoose }: Props) {
  // `slashSuggestions` builds a new array on each call. `useShallow` compares the commands in it,
  // so other changes in the store don't count as a new result.
  const begun = useUiStore(useShallow((state) => slashSuggestions(draftText(state, draftKey))))
  const commands = begun.filter(({ name }) => name !== 'finish-it' || offersFinishIt)
  if (commands.length === 0) return null
  return (
    <Suggestions
      commands={commands}
      onChoose={(name) => {
        // Replaces the whole draft: "/sh" becomes "/shopping-list ", and the space at its end lets
        // a request follow.
        useUiStore.getState().setDraft(draftKey, `/${name} `)
        onChoose()
      }}
    />
  )
}

function Suggestions({ commands, onChoose }: { commands: SlashCommand[]; onChoose: (name: string) => void }) {
  const { data: tools } = useToolManifest()
  // Until the manifest is there, commands that need a tool are offered too; once it is, `/parts`
  // goes if `parts_search` is not in it.
  const offered = commands.filter(({ needs }) => !needs || !tools || tools.some(({ name }) => name === needs))
  if (offered.length === 0) return null
  return (
    <div data-testid="slash-suggestions" className="flex flex-col rounded-lg border border-border p-1">
      {offered.map(({ name, usage, hint }) => (
        <Tooltip key={name} cut text={hint} className="flex">
          <button type="button" className="zq-menu-item min-h-8 gap-3" onClick={() => onChoose(name)}>
            <span className="flex-none font-mono text-sm">{usage}</span>
            <span className="truncate text-sm text-muted">{hint}</span>
          </button>
        </Tooltip>
      ))}
    </div>
  )
}
