import {
  findOpenCatalogArg,
  type OpenCatalogIntent,
  type OpenSharedProjectIntent,
  parseContributionProjectHref,
  parseSharedProjectHref,
  TALLVINE_APP_PROTOCOL,
} from '@orvenix/model/links'
import { answer } from './page-channels.ts'
import type { Shell } from './shell/shell.ts'

/** Links of our scheme open this application; in a development run with the same folder, so the same instance. */
export function registerUrlScheme(shell: Shell): void {
  const { executable, appDir } = shell.launcher
  if (appDir) {
    shell.registerScheme(TALLVINE_APP_PROTOCOL, executable, [appDir, `--user-data-dir=${shell.userDataDir()}`])
  } else if (shell.packaged) {
    shell.registerScheme(TALLVINE_APP_PROTOCOL)
  }
}

/** Holds the latest link of its kind until the page can take it. */
class IntentQueue<T> {
  readonly #find: (texts: readonly string[]) => T | null
  #pending: T | null = null

  constructor(find: (texts: readonly string[]) => T | null) {
    this.#find = find
  }

  /** Whether one of the texts was such a link. */
  offer(texts: readonly string[]): boolean {
    const intent = this.#find(texts)
    this.#pending = intent ?? this.#pending
    return intent !== null
  }

  take(): T | null {
    const intent = this.#pending
    this.#pending = null
    return intent
  }
}

/**
 * Links that open something in the application. They come with the command line, from the system, or from a second
 * instance; a page that has loaded is told at once, and one that starts asks for what is pending.
 */
export class DeepLinks {
  readonly #shell: Shell
  readonly #sharedProjects = new IntentQueue<OpenSharedProjectIntent>(findSharedProject)
  readonly #catalog = new IntentQueue<OpenCatalogIntent>(findOpenCatalogArg)

  constructor(shell: Shell, argv: readonly string[]) {
    this.#shell = shell
    this.#sharedProjects.offer(argv)
    this.#catalog.offer(argv)
    shell.on('open-url', (url) => {
      if (this.#sharedProjects.offer([url])) this.#deliver('orvenix:open-shared-project', this.#sharedProjects)
      else if (this.#catalog.offer([url])) this.#deliver('orvenix:open-catalog', this.#catalog)
    })
    shell.on('second-instance', (argv) => {
      if (this.#sharedProjects.offer(argv)) this.#deliver('orvenix:open-shared-project', this.#sharedProjects)
      const toCatalog = this.#catalog.offer(argv)
      shell.windows()[0]?.focus()
      if (toCatalog) this.#deliver('orvenix:open-catalog', this.#catalog)
    })
  }

  answerPage(): void {
    answer(this.#shell, 'orvenix:pending-open-shared-project', () => this.#sharedProjects.take())
    answer(this.#shell, 'orvenix:pending-open-catalog', () => this.#catalog.take())
  }

  #deliver(notice: string, queue: IntentQueue<unknown>): void {
    const window = this.#shell.windows()[0]
    if (window && !window.isDestroyed() && !window.isLoading()) window.send(notice, queue.take())
  }
}

function findSharedProject(texts: readonly string[]): OpenSharedProjectIntent | null {
  for (const text of texts) {
    const intent = parseSharedProjectHref(text) ?? parseContributionProjectHref(text)
    if (intent) return intent
  }
  return null
}
