import { copyFileSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'

const INSTALLED = ['.', 'apps/core/translators']
/** Works of others that lie within a package, with licences of their own. */
const WITHIN = ['cmaps', 'standard_fonts', 'wasm'].map((folder) => ({
  folder: `node_modules/pdfjs-dist/${folder}`,
  licence: 'Apache-2.0',
}))
const LICENCE = /^(licen[cs]e|notice|copying|third.?party)/i

/** Puts the licence texts of all packages that the build may hold beside it. */
export function copyLicences() {
  /** @type {Map<string, string[]>} */
  const packagesByText = new Map()
  for (const { folder, licence } of [...INSTALLED.flatMap(packagesIn), ...WITHIN]) {
    const files = readdirSync(folder, { withFileTypes: true }).filter(
      (file) => file.isFile() && LICENCE.test(file.name),
    )
    const texts = files.map(({ name }) => readFileSync(`${folder}/${name}`, 'utf8').trim())
    if (texts.length === 0) texts.push(`(${licence}; the package brings no text of it along.)`)
    const name = folder.slice(folder.indexOf('node_modules/') + 'node_modules/'.length)
    for (const text of texts) packagesByText.set(text, [...(packagesByText.get(text) ?? []), name])
  }
  const sections = [...packagesByText].map(([text, names]) => `${names.join('\n')}\n\n${text}\n`)
  mkdirSync('dist/licences', { recursive: true })
  writeFileSync('dist/licences/packages.txt', sections.join(`\n${'='.repeat(80)}\n\n`))
  copyFileSync('docs/third-party.md', 'dist/licences/third-party.md')
}

/** @param {string} root */
function packagesIn(root) {
  /** @type {{ packages: Record<string, { dev?: boolean, link?: boolean, license?: string }> }} */
  const { packages } = JSON.parse(readFileSync(`${root}/node_modules/.package-lock.json`, 'utf8'))
  return Object.entries(packages)
    .filter(([path, { dev, link }]) => path.startsWith('node_modules/') && !dev && !link)
    .map(([path, { license }]) => ({ folder: `${root}/${path}`, licence: license }))
}
