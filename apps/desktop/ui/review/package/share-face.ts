import type { IconName } from '../../kit/icon.tsx'

/** What is known of whom the project is shared with. */
export interface ShareStanding {
  /** The project is a copy of somebody else's board: it is published back to them. */
  isContribution: boolean
  visibility: 'private' | 'unlisted' | 'restricted' | undefined
  /** Why the visibility isn't known; "cloud_signed_out" where only a sign-in is missing. */
  failure: { code?: string | undefined } | null
}

interface ShareFace {
  state: 'contribution' | 'unavailable' | 'loading' | 'private' | 'unlisted' | 'restricted'
  name: string
  tooltip: string
  text: string
  /** Without one the state is still being asked for. */
  icon?: IconName
}

/** How the button that leads to sharing shows itself. */
export function shareFace({ isContribution, visibility, failure }: ShareStanding): ShareFace {
  if (isContribution) {
    return {
      state: 'contribution',
      name: named('Shared board copy'),
      tooltip: 'Publish this board back to its shared project. Access is checked before publication.',
      text: 'Publish',
      icon: 'share',
    }
  }
  if (failure?.code === 'cloud_signed_out') {
    return { state: 'unavailable', name: 'Share project', tooltip: 'Share this project', text: 'Share', icon: 'share' }
  }
  if (failure) {
    return {
      state: 'unavailable',
      name: named('Unavailable'),
      tooltip: 'Visibility could not be checked. Open sharing settings to retry.',
      text: 'Share',
      icon: 'warning',
    }
  }
  if (!visibility) {
    return { state: 'loading', name: named('Checking…'), tooltip: 'Checking project visibility…', text: 'Share' }
  }
  if (visibility === 'private') {
    return {
      state: 'private',
      name: named('Private'),
      tooltip: 'Private project. Only you can access it. Click to share.',
      text: 'Share',
      icon: 'share',
    }
  }
  const viewers = visibility === 'unlisted' ? 'Anyone with the link' : 'Only invited people'
  return {
    state: visibility,
    name: named('Shared'),
    tooltip: `${viewers} can ${visibility === 'unlisted' ? 'view' : 'access'} the published snapshot. Click to manage access.`,
    text: 'Shared',
    icon: 'share',
  }
}

const named = (label: string): string => `Sharing settings · ${label}`
