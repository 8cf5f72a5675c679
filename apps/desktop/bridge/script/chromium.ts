import { isOwnPage, type StartSettings } from '../contract/start-script.ts'
import { connect } from './chromium/connect.ts'

/** The host wraps the script and these into one function, so that no page sees them. */
declare const startSettings: StartSettings

// Nobody finds it once the script has run: not the page, frames or foreign pages, nor the script when it is run again.
const send = Reflect.get(globalThis, startSettings.binding) as ((text: string) => void) | undefined
Reflect.deleteProperty(globalThis, startSettings.binding)
if (send && window === window.top && isOwnPage(startSettings.pageUrl, location.href)) connect(startSettings, send)
