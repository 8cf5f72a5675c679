import { DEFAULT_DOWNLOAD_PAGE, DEFAULT_UPDATE_URL } from '@orvenix/common/addresses'
import { createSharedTask } from '@orvenix/common/tasks'
import { LatestRelease, type ReleaseAsset, type ReleaseKind, type UpdateCheckResult } from '@orvenix/model/releases'
import { answer, notifyWindows } from './page-channels.ts'
import type { Shell } from './shell/shell.ts'

const FIRST_CHECK_MS = 4_000
const CHECK_INTERVAL_MS = 6 * 60 * 60_000
const REQUEST_TIMEOUT_MS = 10_000

/** The best installer comes first. */
const PREFERRED_KINDS: Partial<Record<string, ReleaseKind[]>> = {
  darwin: ['dmg', 'zip'],
  win32: ['exe', 'portable'],
  linux: ['AppImage', 'deb'],
}

/** Asks the update feed for a newer release, now and then or when the user wants to know. */
export class UpdateChecker {
  readonly #shell: Shell
  readonly #url: string
  readonly #oneAtATime = createSharedTask<UpdateCheckResult>()
  #last: UpdateCheckResult | null = null

  constructor(shell: Shell, url = DEFAULT_UPDATE_URL) {
    this.#shell = shell
    this.#url = url
  }

  get last(): UpdateCheckResult | null {
    return this.#last
  }

  start(): void {
    setTimeout(() => void this.check(), FIRST_CHECK_MS).unref()
    setInterval(() => void this.check(), CHECK_INTERVAL_MS).unref()
  }

  check(): Promise<UpdateCheckResult> {
    return this.#oneAtATime(async () => {
      const result = await checkForUpdate(this.#shell.version, this.#url)
      // What is known of a release holds while the feed can't be asked.
      this.#last = this.#last && result.error ? { ...this.#last, error: result.error } : result
      notifyWindows(this.#shell, 'orvenix:update-status', this.#last)
      return this.#last
    })
  }

  answerPage(): void {
    answer(this.#shell, 'orvenix:update-status', () => this.#last)
    answer(this.#shell, 'orvenix:check-updates', () => this.check())
  }
}

/** Never fails: what went wrong is part of the result. */
export async function checkForUpdate(
  currentVersion: string,
  url: string,
  { platform, arch }: { platform: string; arch: string } = process,
): Promise<UpdateCheckResult> {
  const checkedAt = new Date().toISOString()
  const result = { checkedAt, currentVersion, downloadPageUrl: DEFAULT_DOWNLOAD_PAGE }
  const nothing = { latest: null, updateAvailable: false, asset: null }
  try {
    const response = await fetch(url, {
      headers: { accept: 'application/json', 'cache-control': 'no-cache' },
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    })
    if (!response.ok) throw new Error(`HTTP ${response.status}`)
    const latest = LatestRelease.safeParse(await response.json()).data
    if (!latest) throw new Error('latest.json failed validation')
    if (latest.version === null) return { ...result, ...nothing }
    const updateAvailable = compareVersions(latest.version, currentVersion) > 0
    return { ...result, latest, updateAvailable, asset: pickAsset(latest.assets, platform, arch) }
  } catch (error) {
    return { ...result, ...nothing, error: (error as Error).message }
  }
}

/** Positive when `a` is newer; 0 also when one of them is no version. */
export function compareVersions(a: string, b: string): number {
  const [left, right] = [parseVersion(a), parseVersion(b)]
  if (!left || !right) return 0
  const differences = left.map((number, index) => number - (right[index] ?? 0))
  return differences.find((difference) => difference !== 0) ?? 0
}

const parseVersion = (text: string): number[] | undefined =>
  /^v?(\d+)\.(\d+)\.(\d+)/.exec(text.trim())?.slice(1).map(Number)

/** The installer for a machine. One with an Arm processor also runs what is made for x64, but not the other way. */
export function pickAsset(assets: readonly ReleaseAsset[], platform: string, arch: string): ReleaseAsset | null {
  const kinds = PREFERRED_KINDS[platform] ?? []
  for (const wanted of arch === 'arm64' ? ['arm64', 'x64'] : ['x64']) {
    for (const kind of kinds) {
      const asset = assets.find((a) => a.platform === platform && a.arch === wanted && a.kind === kind)
      if (asset) return asset
    }
  }
  return null
}
