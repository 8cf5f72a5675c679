import { isOwnPage, type StartSettings } from '../contract/start-script.ts'
import { connect } from './chromium/connect.ts'

/** The host wraps the script and these into one function, so that no page sees them. */
declare const startSettings: StartSettings

const send = Reflect.get(globalThis, startSettings.binding) as (text: string) => void
Reflect.deleteProperty(globalThis, startSettings.binding) // frames and foreign pages must not find it
if (window === window.top && isOwnPage(startSettings.pageUrl, location.href)) connect(startSettings, send)
