const HOST = 'github.com'
export const EXAMPLE_URL = `https://${HOST}/owner/repo`

/** Reads the address of a public repository, or throws what is wrong with it. */
export function parsePublicGitHubUrl(text: string): { url: string; owner: string; repo: string } {
  const address = URL.parse(text.trim())
  if (!address) throw new Error('Enter a public GitHub repository URL')
  const { username, password, search, hash } = address
  const [, owner, repo] = /^\/([a-z\d-]+)\/([\w.-]+?)(?:\.git)?\/?$/i.exec(address.pathname) ?? []
  if (address.origin !== `https://${HOST}` || username || password || search || hash || !owner || !repo) {
    throw new Error(`Use a public ${EXAMPLE_URL} URL without credentials or extra paths`)
  }
  if (/^-|-$/.test(owner) || repo.startsWith('.')) throw new Error('Enter a valid GitHub owner and repository')
  return { url: `https://${HOST}/${owner}/${repo}.git`, owner, repo }
}

/** What a project from there is called unless the user says otherwise; nothing as long as the address isn't complete. */
export function suggestedName(url: string): string {
  try {
    return parsePublicGitHubUrl(url).repo
  } catch {
    return ''
  }
}
