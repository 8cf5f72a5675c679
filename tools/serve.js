// The application without a window: a core service, and the page for any browser that can reach this computer's ports.
import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { preview } from 'vite'

const token = randomBytes(32).toString('hex')
const { env } = process
const settings = env['XDG_CONFIG_HOME'] || join(homedir(), '.config')

const hasAccounts = process.argv.includes('--accounts')
const auth = hasAccounts ? [] : ['--local-auth']
const serve = ['dist/core/main.js', 'serve', ...auth, '--parent-pid', String(process.pid)]
const core = spawn(process.execPath, serve, {
  stdio: ['ignore', 'pipe', 'inherit'],
  // The folder is the one that the window would use, so that nothing is missing once there is a display.
  // Some of the threads wait in vain where a drive doesn't answer.
  env: { ORVENIX_HOME: join(settings, 'orvenix-dev'), UV_THREADPOOL_SIZE: '16', ...env, ORVENIX_TOKEN: token },
})
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM'])) process.on(signal, () => core.kill(signal))
core.once('exit', (code) => process.exit(code ?? 1))

const [line] = await once(createInterface({ input: core.stdout }), 'line')
const { port } = JSON.parse(line)
const page = await preview({ configFile: 'apps/desktop/vite.config.ts', preview: { host: '127.0.0.1' } })
const address = new URL(page.resolvedUrls?.local[0] ?? '')
address.search = String(new URLSearchParams({ core: `http://127.0.0.1:${port}`, token }))
const passOn = [address.port, port].map((number) => `-L ${number}:127.0.0.1:${number}`).join(' ')
console.log(`There is no display for a window. Open this address in a browser:

  ${address}

From another computer, pass on both ports first: ssh ${passOn} …
${hasAccounts ? '' : 'To share projects and shopping lists, start it with accounts: npm start -- --accounts\n'}`)
