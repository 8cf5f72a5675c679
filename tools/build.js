// npm run build: bundles the core service, the host and the page into dist/. Only warnings and errors are printed.
import { build as buildPrograms } from 'rolldown'
import { loadConfig } from 'rolldown/config'
import { build as buildPage } from 'vite'
import { installPackages } from './install-packages.js'
import { copyLicences } from './licences.js'

installPackages('apps/core/translators')
const programs = /** @type {import('rolldown').BuildOptions[]} */ (await loadConfig('rolldown.config.ts'))
await Promise.all([buildPrograms(programs), buildPage({ configFile: 'apps/desktop/vite.config.ts', logLevel: 'warn' })])
copyLicences()
