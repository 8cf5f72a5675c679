// Uses nothing but Node: it runs before anything is installed.
import { spawnSync } from 'node:child_process'
import { run } from './install-packages.js'

/** @param {string} name */
export function isOnPath(name) {
  return spawnSync(process.platform === 'win32' ? 'where' : 'which', [name], { stdio: 'ignore' }).status === 0
}

/**
 * Installs programs with Debian's packages where that is possible, or says what is missing and ends.
 * @param {{ name: string, packages: string[] }[]} missing
 */
export function installPrograms(missing) {
  if (missing.length === 0) return
  const packages = missing.flatMap((program) => program.packages).join(' ')
  const install = `apt-get update && apt-get install -y --no-install-recommends ${packages}`
  if (process.getuid?.() === 0 && isOnPath('apt-get')) return run(install)
  const names = missing.map((program) => program.name).join(' and ')
  console.error(isOnPath('apt-get') ? `Please run: sudo sh -c '${install}'` : `Please install ${names}.`)
  process.exit(1)
}
