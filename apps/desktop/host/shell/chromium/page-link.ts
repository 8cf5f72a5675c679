import { readFileSync } from 'node:fs'
import { setTimeout as delay } from 'node:timers/promises'
import { messageOf } from '@orvenix/common/message-of'
import {
  isOwnPage,
  type PageFunctions,
  type PageMessage,
  readMessage,
  type ShownMenuItem,
  type StartSettings,
} from '../../../bridge/contract/start-script.ts'
import type { WindowOptions } from '../shell.ts'
import type { BrowserConnection, PageCommands } from './connection.ts'

export interface PageListener {
  /** A document has its bridge object: from now on it hears what the host says. */
  started(): void
  call(channel: string, args: unknown[], url: string): Promise<unknown>
  prefersDark(value: boolean): void
  openLink(url: string): void
  chooseMenuItem(id: number): void
}

/** The browser allows these only right after a click or a key, and the user's was somewhere else: in a menu or a button. */
const ASKED_BY_USER: (keyof PageFunctions)[] = ['copyText', 'pickFiles']

/** The way between the host and the start script of the document that the window shows at this moment. */
export class PageLink {
  #page: PageCommands
  #options: WindowOptions
  #listener: PageListener
  #binding = `_${crypto.randomUUID()}`
  /** The latest document whose start script has run; its name is the proof that a message comes from there. */
  #document: { name: string; url: string } | null = null

  constructor(page: PageCommands, options: WindowOptions, listener: PageListener) {
    this.#page = page
    this.#options = options
    this.#listener = listener
  }

  /**
   * Gives the page its bridge object, and every later document as well if it is our page. The browser may show the page
   * already, or lose a script that is given to it while a document is just coming: so the script is run until it reports.
   */
  async install(connection: BrowserConnection, menu: ShownMenuItem[]): Promise<void> {
    const { pageUrl, title, icon, pageArgs, bridgeScript } = this.#options
    const settings: StartSettings = {
      binding: this.#binding,
      pageUrl,
      title,
      icon: icon ? `data:image/png;base64,${readFileSync(icon, 'base64')}` : null,
      platform: process.platform,
      pageArgs,
      menu,
    }
    connection.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === this.#binding) this.#receive(readMessage(payload))
    })
    const source = `(() => { const startSettings = ${JSON.stringify(settings)}; ${readFileSync(bridgeScript, 'utf8')} })()`
    await Promise.all([
      this.#page('Runtime.enable'),
      this.#page('Runtime.addBinding', { name: this.#binding }),
      this.#page('Page.addScriptToEvaluateOnNewDocument', { source }),
    ])
    for (;;) {
      await this.#page('Runtime.evaluate', { expression: source })
      if (this.#document) return
      await delay(4)
    }
  }

  /** Calls a function of the start script. */
  async call<K extends keyof PageFunctions>(
    name: K,
    ...args: Parameters<PageFunctions[K]>
  ): Promise<Awaited<ReturnType<PageFunctions[K]>>> {
    const result = await this.#evaluate(name, args, true)
    return result.value as Awaited<ReturnType<PageFunctions[K]>>
  }

  /** Like `call`, for a result that only the browser can hold: the name under which it does. */
  async callForObject(name: keyof PageFunctions, ...args: unknown[]): Promise<string | undefined> {
    return (await this.#evaluate(name, args, false)).objectId
  }

  /** A page that is just loading hears nothing. */
  notify(channel: string, payload: unknown): void {
    this.call('notify', channel, payload).catch(() => {})
  }

  async #evaluate(name: keyof PageFunctions, args: unknown[], returnByValue: boolean) {
    if (!this.#document) throw new Error('The page has not loaded yet.')
    const values = args.map((arg) => JSON.stringify(arg) ?? 'undefined').join()
    const { result, exceptionDetails } = await this.#page('Runtime.evaluate', {
      expression: `globalThis[${JSON.stringify(this.#document.name)}]?.${name}(${values})`,
      awaitPromise: true,
      returnByValue,
      userGesture: ASKED_BY_USER.includes(name),
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result
  }

  #receive(message: PageMessage): void {
    if (message.type === 'started') {
      if (!isOwnPage(this.#options.pageUrl, message.url)) return
      this.#document = { name: message.document, url: message.url }
      this.#listener.started()
      return
    }
    if (message.document !== this.#document?.name) return
    if (message.type === 'call') void this.#answer(message.id, message.channel, message.args, this.#document.url)
    else if (message.type === 'open-link') this.#listener.openLink(message.url)
    else if (message.type === 'menu-item') this.#listener.chooseMenuItem(message.id)
    else this.#listener.prefersDark(message.value)
  }

  async #answer(id: number, channel: string, args: unknown[], url: string): Promise<void> {
    const asking = this.#document
    const reply = await this.#listener.call(channel, args, url).then(
      (value) => () => this.call('answer', id, value),
      (error: unknown) => () => this.call('refuse', id, messageOf(error)),
    )
    if (this.#document === asking) await reply().catch(() => {}) // a later document has its own call of that number
  }
}
