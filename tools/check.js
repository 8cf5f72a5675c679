// npm run check: runs all tools side by side and prints what each complains of, so that one round of mending is enough.
import { exec } from 'node:child_process'

const COMMANDS = [
  'oxlint -c oxlint.config.js',
  'tsc -b . common common/node model apps/core apps/desktop/host apps/desktop',
  'knip',
  'oxfmt --check',
]

await Promise.all(
  COMMANDS.map(
    (command) =>
      new Promise((done) => {
        exec(command, { maxBuffer: Infinity }, (error, output, warnings) => {
          if (error) {
            console.error(`${output}${warnings}`.trim() || error.message)
            process.exitCode = 1
          }
          done(undefined)
        })
      }),
  ),
)
