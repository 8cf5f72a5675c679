import type { CloudStatus } from '@orvenix/model/core-answers'
import type { Settings } from '@orvenix/model/settings'
import type { Principal } from '@orvenix/model/sign-in'
import { Refusal } from '../base/refusal.ts'
import type { StoredRecord } from '../base/stored-record.ts'
import type { SignIn } from './sign-in.ts'

export type Organisation = CloudStatus['orgs'][number]

/** Who is signed in to this core service, and what he has chosen. */
export interface Session {
  signIn: SignIn
  settings: Pick<StoredRecord<Settings>, 'get'>
}

/** The organisation whose lists and stock are used: the chosen one, or else the account's own. */
export function activeOrganisation({ signIn, settings }: Session): Organisation | undefined {
  const all = signIn.organisations()
  return all.find(({ id }) => id === settings.get().cloudOrgId) ?? all.find(({ personal }) => personal)
}

/** The account that is signed in, and the organisation for which it acts. */
export function acting(session: Session): { account: Principal; organisation: Organisation } {
  const account = session.signIn.account()
  const organisation = activeOrganisation(session)
  if (account && organisation) return { account, organisation }
  throw new Refusal(401, 'cloud_signed_out', 'Sign in to your Tallvine account first.')
}

/** Where the files of an organisation lie. */
export const folderOf = ({ id }: Organisation): string => `organisations/${id}`
