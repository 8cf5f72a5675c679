/*
 * Chooses where shared things are kept: in a folder on this computer, or in a team's repository
 * where `teamCloud` names one. Both report changes through the same event, but only the team's
 * cloud comes with a list of people.
 */
import { join, resolve } from 'node:path'
import { sha256 } from '@orvenix/common/node/sha256'
import type { AuthState } from '@orvenix/model/sign-in'
import type { EventHub } from '../base/events.ts'
import type { Cloud } from './cloud.ts'
import { FolderCloud } from './folder-cloud.ts'
import { People } from './people.ts'
import { Repository } from './repository.ts'
import { isFolder } from './run-git.ts'
import { SignIn } from './sign-in.ts'
import { TeamCloud } from './team-cloud.ts'

interface Chosen {
  home: string
  authMode: AuthState['mode']
  teamCloud?: string
}

/** The cloud that this core service works with, and who signs in to it. */
export function openCloud(
  { home, authMode, teamCloud }: Chosen,
  events: EventHub,
): { cloud: Cloud; signIn: SignIn; people: People | undefined } {
  const changed = () => events.emit({ topic: 'cloud.changed' })
  const folder = join(home, 'cloud')
  if (!teamCloud) {
    const cloud = new FolderCloud(folder, changed)
    return { cloud, signIn: new SignIn(home, authMode, events), people: undefined }
  }
  // A plain folder is made absolute, so that the id below doesn't depend on where the service was
  // started.
  const address = isFolder(teamCloud) && !teamCloud.startsWith('file:') ? resolve(teamCloud) : teamCloud
  // Names both the local repository and the sign-in file, so that another address gets its own of
  // each.
  const id = sha256(address).slice(0, 16)
  const signIn = new SignIn(home, authMode, events, { id: 'team', name: nameOf(address) }, `sign-in-${id}.json`)
  signIn.accounts = []
  // A function, since the account can change while the cloud stays open.
  const author = () => {
    const { displayName = 'Somebody', email = '' } = signIn.account() ?? {}
    return { name: displayName, email }
  }
  const cloud = new TeamCloud(new Repository(join(folder, `${id}.git`), address), { author, changed })
  return { cloud, signIn, people: new People(cloud) }
}

/** That of the repository, as people know it. */
const nameOf = (address: string) => /([^/\\:]+?)(?:\.git)?[/\\]*$/.exec(address)?.[1] ?? 'Team'
