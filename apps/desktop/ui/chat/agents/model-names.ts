import type { AgentInfo } from '@orvenix/model/agents'

type Aliases = AgentInfo['modelAliases']

const capitalized = (word: string): string => word.charAt(0).toUpperCase() + word.slice(1)

/** The exact model that an agent runs for this id. */
export const resolvedModel = (id: string, aliases: Aliases): string =>
  aliases && Object.hasOwn(aliases, id) ? aliases[id]! : id

/** A model as people call it. What isn't known to follow a pattern stays as the agent writes it. */
export function modelDisplayName(id: string, aliases?: Aliases): string {
  const model = resolvedModel(id, aliases)
  const dated = /^claude-(opus|sonnet|haiku|fable)-(\d+)(?:-(\d{1,2}))?(?:-\d{8})?(\[1m\])?$/.exec(model)
  if (dated) {
    const [, family = '', major = '', minor, million] = dated
    return `${capitalized(family)} ${major}${minor ? `.${minor}` : ''}${million ? ' (1M)' : ''}`
  }
  if (/^(auto|fable|opus|sonnet|haiku)$/.test(model)) return capitalized(model)
  if (/^(gpt|grok)-\d/.test(model)) {
    return model
      .replace(/^gpt/, 'GPT')
      .replace(/^grok/, 'Grok')
      .replace(/-(sol|terra|luna|astra)$/, (_ending, word: string) => ` ${capitalized(word)}`)
  }
  if (/^(opus|sonnet|haiku|fable)-\d/.test(model)) return capitalized(model).replace('-', ' ')
  return model
}
