/**
 * A further window of the application, for tests that run in the browser: with modules and state of its own, and the same
 * storage. `load` takes a module's address.
 */
export function openWindow() {
  const frame = document.createElement('iframe')
  document.body.append(frame)
  const window = frame.contentWindow as Window & typeof globalThis
  // Vitest has modules load others through it.
  Object.assign(window, { __vitest_browser_runner__: Reflect.get(globalThis, '__vitest_browser_runner__') })
  return {
    window,
    load: <Module>(address: URL) => window.eval(`import(${JSON.stringify(address)})`) as Promise<Module>,
    /** Ends it without notice. */
    crash: () => frame.remove(),
  }
}
