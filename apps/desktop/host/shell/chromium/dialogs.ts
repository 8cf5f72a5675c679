import { execFile } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { resolve } from 'node:path'
import { promisify } from 'node:util'
import type { PageAnswer, PageQuestion } from '../../../bridge/contract/start-script.ts'
import type { Session } from './window.ts'

const run = promisify(execFile)

const WINDOWS_DIALOG = `
  [Console]::OutputEncoding = [Text.Encoding]::UTF8
  Add-Type -AssemblyName System.Windows.Forms
  $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
  $dialog.Description = $env:DIALOG_TITLE
  if ($dialog.ShowDialog() -eq 'OK') { $dialog.SelectedPath } else { exit 1 }
`
const MAC_DIALOG = ['on run argv', 'POSIX path of (choose folder with prompt item 1 of argv)', 'end run'].flatMap(
  (line) => ['-e', line],
)

/** The system's own folder dialogs, in the order in which they are tried. Each prints the chosen folder. */
function folderDialogs(title: string): [program: string, args: string[]][] {
  if (process.platform === 'darwin') return [['osascript', [...MAC_DIALOG, title]]]
  if (process.platform === 'win32') return [['powershell.exe', ['-NoProfile', '-STA', '-Command', WINDOWS_DIALOG]]]
  return [
    ['zenity', ['--file-selection', '--directory', `--title=${title}`]],
    ['kdialog', ['--title', title, '--getexistingdirectory', homedir()]],
  ]
}

/** The folder may be new. Where the system has no dialog for folders, the page asks for the path. */
export async function chooseFolder(
  title: string,
  ask: (question: PageQuestion) => Promise<PageAnswer>,
): Promise<string | null> {
  for (const [program, args] of folderDialogs(title)) {
    try {
      const { stdout } = await run(program, args, { env: { ...process.env, DIALOG_TITLE: title } })
      const chosen = stdout.replace(/\r?\n$/, '')
      return chosen ? resolve(chosen) : null
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') return null
    }
  }
  const buttons = ['Cancel', 'Choose']
  const { button, text } = await ask({ title, buttons, defaultId: 1, cancelId: 0, text: homedir() })
  if (button !== 1 || !text.trim()) return null
  const folder = resolve(homedir(), text.trim())
  mkdirSync(folder, { recursive: true })
  return folder
}

/** The browser's own file dialog. Pages never learn a file's path, but the browser tells it to the host. */
export async function chooseFiles({ page, link }: Session, multiple: boolean, extensions: string[]): Promise<string[]> {
  const objectId = await link.callForObject('pickFiles', multiple, extensions)
  if (!objectId) return []
  const { result } = await page('Runtime.getProperties', { objectId, ownProperties: true })
  const files = result.filter(({ name }) => /^\d+$/.test(name)).map(({ value }) => value?.objectId)
  const infos = await Promise.all(files.map((file) => page('DOM.getFileInfo', { objectId: file ?? '' })))
  await page('Runtime.releaseObject', { objectId })
  return infos.map(({ path }) => path)
}

export async function copyText({ page, link }: Session, text: string): Promise<void> {
  if (await link.call('copyText', text)) return
  await page('Emulation.setFocusEmulationEnabled', { enabled: true }) // only a page with the focus may copy
  const copied = await link
    .call('copyText', text)
    .finally(() => page('Emulation.setFocusEmulationEnabled', { enabled: false }))
  if (!copied) throw new Error('The text could not be copied.')
}
