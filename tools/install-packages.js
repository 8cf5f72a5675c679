// Uses nothing but Node: it runs before anything is installed.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'

/**
 * Installs what the folder's lock file names, unless it is there.
 * @param {string} folder
 */
export function installPackages(folder) {
  const installed = lockedPackages(`${folder}/node_modules/.package-lock.json`)
  const isComplete = Object.entries(lockedPackages(`${folder}/package-lock.json`)).every(
    ([path, { version, optional, peer }]) => !version || optional || peer || installed[path]?.version === version,
  )
  if (!isComplete) run('npm ci --loglevel error', folder)
}

/** @param {string} file @returns {Record<string, { version?: string, optional?: boolean, peer?: boolean }>} */
function lockedPackages(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : {}
}

/** @param {string} command @param {string} [folder] */
export function run(command, folder = '.') {
  console.log(`> ${command}`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const { status } = spawnSync(command, { shell: true, stdio: 'inherit', env, cwd: folder })
  if (status !== 0) process.exit(1) // the command has said why
}
