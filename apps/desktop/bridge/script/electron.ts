/*
 * Connects the page's globals to the host over Electron's IPC and exposes them in the page's
 * world, with the host's own words in failures.
 */
import { messageOf } from '@orvenix/common/message-of'
import { contextBridge, ipcRenderer, webFrame } from 'electron'
import { pageGlobals } from './globals.ts'

const globals = pageGlobals({
  platform: process.platform,
  pageArgs: process.argv,
  zoomFactor: () => webFrame.getZoomFactor(),
  async invoke(channel, ...args) {
    try {
      return await ipcRenderer.invoke(channel, ...args)
    } catch (error) {
      throw new Error(hostMessage(error), { cause: error })
    }
  },
  on(notice, listener) {
    // The wrapper keeps Electron's event object from the listener; removeListener needs this very
    // function again.
    const own = (_event: unknown, payload: unknown) => listener(payload)
    ipcRenderer.on(notice, own)
    return () => ipcRenderer.removeListener(notice, own)
  },
})
for (const [name, value] of Object.entries(globals)) contextBridge.exposeInMainWorld(name, value)

/** The shell puts "Error invoking remote method '…': Error: " before the host's own words. */
function hostMessage(error: unknown): string {
  // "Error invoking remote method 'a': TypeError: No file" becomes "No file"; a message without
  // that beginning stays whole.
  return messageOf(error).replace(/^Error invoking remote method '[^']*': (?:\w*Error: )?/, '')
}
