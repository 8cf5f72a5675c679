import { existsSync, readFileSync } from 'node:fs'

const ELECTRON = 'node_modules/electron'

/** The program that runs the host: Electron's own where it is installed, else Node, which shows an installed browser. */
export const windowProgram = existsSync(`${ELECTRON}/path.txt`)
  ? `${ELECTRON}/dist/${readFileSync(`${ELECTRON}/path.txt`, 'utf8')}`
  : process.execPath
