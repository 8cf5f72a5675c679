/*
 * Puts the automation API on the page's window, logs that, and returns the same object.
 */
import { type AutomationApi, automationApi } from './automation-api.ts'

declare global {
  interface Window {
    __orvenixApp?: AutomationApi
  }
}

export function installAutomation(): AutomationApi {
  window.__orvenixApp = automationApi
  console.info('[automation] window.__orvenixApp installed')
  return automationApi
}
