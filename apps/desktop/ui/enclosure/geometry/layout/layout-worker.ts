/*
 * Answers each message with the layout choices for the request it carries.
 */
import '@orvenix/model/no-eval'
import { layoutChoices } from './layout-choices.ts'
import type { EnclosureLayoutRequest } from './layout-records.ts'

addEventListener('message', ({ data }: MessageEvent<EnclosureLayoutRequest>) => postMessage(layoutChoices(data)))
