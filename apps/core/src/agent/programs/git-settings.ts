import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { git } from '../../revisions/git.ts'

/** What Git starts when somebody only looks at a repository, by the names of the settings, and what takes its place. */
const INSTEAD: [setting: RegExp, value: string][] = [
  [/^(core\.fsmonitor|log\.showsignature)$/, 'false'],
  [/^(core\.pager|pager\..*)$/s, 'cat'],
  [/^filter\..*\.(clean|smudge)$/s, 'cat'],
  [/^filter\..*\.process$/s, ''],
  [/^diff\..*\.textconv$/s, 'cat'],
  [/^diff\.(external|.*\.command)$/s, 'show() { diff -u "$2" "$5"; true; }; show'],
]
/** The one of its hooks that looking is enough for. */
const HOOK = 'hooks/post-index-change'
const IS_HARMLESS = /^(true|false|git-lfs [\w\s%-]+)$/

/**
 * For the environment of an agent. Its program looks at the repository of a project as soon as it begins, and one that came in
 * an archive may name programs of its own in Git's settings. What the user has set for all repositories stays.
 */
export async function harmlessGit(folder: string): Promise<Record<string, string>> {
  try {
    const [listed, hook] = await Promise.all([
      git(folder, ['config', '--list', '--show-scope', '--null']),
      git(folder, ['rev-parse', '--git-path', HOOK]),
    ])
    const fields = listed.split('\0')
    const settings = fields.flatMap((scope, index): [string, string][] => {
      if (index % 2 === 1 || !['local', 'worktree'].includes(scope)) return []
      const [, name = '', value = 'true'] = /^([^\n]*)(?:\n(.*))?$/s.exec(fields[index + 1] ?? '') ?? []
      const instead = INSTEAD.find(([setting]) => setting.test(name))
      return instead && !IS_HARMLESS.test(value) ? [[name, instead[1]]] : []
    })
    if (existsSync(resolve(folder, hook.trimEnd()))) settings.push(['core.hooksPath', '/dev/null'])
    settings.push(['diff.ignoreSubmodules', 'dirty']) // they have settings of their own
    return Object.fromEntries([
      ['GIT_NO_LAZY_FETCH', '1'], // what a partial clone lacks comes by programs that its settings name
      ['GIT_CONFIG_COUNT', String(settings.length)],
      ...settings.flatMap(([name, value], index) => [
        [`GIT_CONFIG_KEY_${index}`, name],
        [`GIT_CONFIG_VALUE_${index}`, value],
      ]),
    ])
  } catch {
    return {} // no Git, or no repository
  }
}
