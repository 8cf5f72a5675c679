import { execFile } from 'node:child_process'
import { mkdirSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, resolve } from 'node:path'
import { promisify } from 'node:util'
import type { PageAnswer, PageQuestion } from '../../../bridge/contract/start-script.ts'
import type { FileFilter } from '../shell.ts'
import type { Session } from './window.ts'

const run = promisify(execFile)

// Both dialogs belong to a program in the background, and would open behind the window if they didn't ask for the front.
const WINDOWS_DIALOG = `
  [Console]::OutputEncoding = [Text.Encoding]::UTF8
  Add-Type -AssemblyName System.Windows.Forms
  $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
  $dialog.Description = $env:DIALOG_TITLE
  $front = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
  if ($dialog.ShowDialog($front) -eq 'OK') { $dialog.SelectedPath } else { exit 1 }
`
const MAC_DIALOG = [
  'on run argv',
  'tell me to activate',
  'POSIX path of (choose folder with prompt item 1 of argv)',
  'end run',
].flatMap((line) => ['-e', line])

type Dialogs = [program: string, args: string[]][]

/** Programs that show a folder dialog and print the choice, in the order in which they are tried. */
function folderDialogs(title: string): Dialogs {
  if (process.platform === 'darwin') return [['osascript', [...MAC_DIALOG, title]]]
  if (process.platform === 'win32') return [['powershell.exe', ['-NoProfile', '-STA', '-Command', WINDOWS_DIALOG]]]
  return [
    ['zenity', ['--file-selection', '--directory', `--title=${title}`]],
    ['kdialog', ['--title', title, '--getexistingdirectory', homedir()]],
  ]
}

/** On Linux the browser's own file dialog takes the Return key for a refusal, so others are tried before it. */
function fileDialogs(multiple: boolean, filters: FileFilter[]): Dialogs {
  if (process.platform !== 'linux') return []
  const named = filters.map(({ name, extensions }) => ({
    name,
    patterns: extensions.map((one) => `*.${one}`).join(' '),
  }))
  const many = multiple ? ['--multiple'] : []
  const zenityFilters = named.map(({ name, patterns }) => `--file-filter=${name} | ${patterns}`)
  const kdialogFilters = named.map(({ name, patterns }) => `${name} (${patterns})`).join('|')
  return [
    ['zenity', ['--file-selection', '--separator=\n', ...many, ...zenityFilters]],
    ['kdialog', ['--getopenfilename', homedir(), kdialogFilters, ...many, '--separate-output']],
  ]
}

/** What the user chose, nothing when they left the dialog, or null when none of the programs is installed. */
async function runDialog(dialogs: Dialogs, title = ''): Promise<string[] | null> {
  for (const [program, args] of dialogs) {
    const dialog = run(program, args, { env: { ...process.env, DIALOG_TITLE: title } })
    const end = () => dialog.child.kill() // a question of an application that has gone
    process.once('exit', end)
    try {
      return (await dialog).stdout.split(/\r?\n/).filter(Boolean)
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') return []
    } finally {
      process.off('exit', end)
    }
  }
  return null
}

/** The folder may be new. Where the system has no dialog for folders, the page asks for the path. */
export async function chooseFolder(
  title: string,
  ask: (question: PageQuestion) => Promise<PageAnswer>,
): Promise<string | null> {
  const chosen = await runDialog(folderDialogs(title), title)
  if (chosen) return chosen[0] ? resolve(chosen[0]) : null
  const buttons = ['Cancel', 'Choose']
  const { button, text } = await ask({ title, buttons, defaultId: 1, cancelId: 0, text: homedir() })
  if (button !== 1 || !text.trim()) return null
  const folder = resolve(homedir(), text.trim().replace(/^~(?=[/\\]|$)/, '.'))
  const found = statSync(folder, { throwIfNoEntry: false })
  if (found?.isFile()) return dirname(folder) // the path of a board, as file managers copy it
  if (!found) {
    const message = `There is no folder ${folder}. Create it?`
    const answer = await ask({ title, message, buttons: ['Cancel', 'Create folder'], defaultId: 0, cancelId: 0 })
    if (answer.button !== 1) return null
    mkdirSync(folder, { recursive: true })
  }
  return folder
}

export async function chooseFiles(session: Session, multiple: boolean, filters: FileFilter[]): Promise<string[]> {
  return (await runDialog(fileDialogs(multiple, filters))) ?? chooseInBrowser(session, multiple, filters)
}

/** Pages never learn a file's path, but the browser tells it to the host. */
async function chooseInBrowser({ page, link }: Session, multiple: boolean, filters: FileFilter[]): Promise<string[]> {
  const extensions = filters.flatMap((filter) => filter.extensions).filter((extension) => extension !== '*')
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
