// node bench/prepare.js: installs the libraries that the benchmarks compare with, and fetches KiCad's demo boards.
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const here = import.meta.dirname
run('npm', ['install', '--no-audit', '--no-fund', '--no-package-lock', '--legacy-peer-deps'], here)

const boards = {
  'small.kicad_pcb': 'ecc83/ecc83-pp.kicad_pcb',
  'medium.kicad_pcb': 'stickhub/StickHub.kicad_pcb',
  'large.kicad_pcb': 'video/video.kicad_pcb',
  'sheet.kicad_sch': 'stickhub/StickHub.kicad_sch',
}
const unpacked = mkdtempSync(join(tmpdir(), 'kicad-demos-'))
try {
  run('apt-get', ['download', '-o', 'APT::Sandbox::User=root', 'kicad-demos'], unpacked)
  run('dpkg-deb', ['-x', ...readdirSync(unpacked), '.'], unpacked)
  mkdirSync(join(here, 'boards'), { recursive: true })
  for (const [name, demo] of Object.entries(boards)) {
    copyFileSync(join(unpacked, 'usr/share/kicad/demos', demo), join(here, 'boards', name))
  }
} catch {
  console.log('No demo boards: they come with a package of Debian. The benchmarks make a board of their own.')
} finally {
  rmSync(unpacked, { recursive: true })
}

/** @param {string} command @param {string[]} args @param {string} folder */
function run(command, args, folder) {
  execFileSync(command, args, { cwd: folder, stdio: ['ignore', 'ignore', 'inherit'] })
}
