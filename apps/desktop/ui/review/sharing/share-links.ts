import { WEB_APP_ORIGIN } from '@orvenix/common/addresses'
import { type ProjectShareState, sharedProjectUrl } from '@orvenix/model/sharing'

/** Where shared pages open: the site of the account's dashboard, or the maker's own. */
export function webAppOrigin(dashboardUrl: string | undefined): string {
  const url = dashboardUrl !== undefined && URL.canParse(dashboardUrl) ? new URL(dashboardUrl) : null
  return url && /^https?:$/.test(url.protocol) ? url.origin : WEB_APP_ORIGIN
}

/** The page that others open; null while the project isn't shared. */
export function sharedPageUrl(share: ProjectShareState, origin: string): string | null {
  switch (share.visibility) {
    case 'private':
      return null
    case 'restricted':
      return `${origin}/projects/${share.projectId}`
    case 'unlisted':
      return sharedProjectUrl(share.shareId, origin)
  }
}

/** The page on which people are invited; null while the project isn't shared. */
export function peoplePageUrl(share: ProjectShareState, origin: string): string | null {
  if (share.visibility === 'private') return null
  const [name, id] = share.visibility === 'restricted' ? ['share', share.projectId] : ['shareLink', share.shareId]
  return `${origin}/projects?${name}=${encodeURIComponent(id)}`
}

/** Equal for two states that are the same publication. */
export function publicationKey(share: ProjectShareState): string {
  if (share.visibility === 'private') return 'private'
  const id = share.visibility === 'restricted' ? share.projectId : share.shareId
  return [share.visibility, id, share.revision].join(':')
}
