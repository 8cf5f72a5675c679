import { CLOUD_API_ORIGIN, dashboardUrlFor } from '@orvenix/common/addresses'
import { useChooseOrganisation, useCloudStatus } from '../../../data/accessors/cloud.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { errorPayload } from '../../../data/connection/error-help.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Callout } from './callout.tsx'

/** Leads to the account's dashboard, and chooses the organisation whose lists and stock are used. */
export function CloudAccount({ dashboardUrl }: { dashboardUrl: string | undefined }) {
  const { host } = useCore()
  const query = useCloudStatus()
  const { data: status, isPending, isFetching, refetch } = query
  const error = isUnreadable(query) ? query.error : null
  const choice = useChooseOrganisation()
  const address = status?.dashboardUrl ?? dashboardUrl ?? dashboardUrlFor(CLOUD_API_ORIGIN)
  const failure = error ? errorPayload(error).message : status?.error
  const orgs = error ? [] : (status?.orgs ?? [])
  const choose = (id: string) => {
    const org = orgs.find((candidate) => candidate.id === id)
    choice.mutate(org && !org.personal ? org.id : null)
  }
  return (
    <div data-testid="cloud-account" className="flex flex-col gap-3 pt-3">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <span>tallvine dashboard</span>
        <Button size="sm" data-testid="open-dashboard" onClick={() => void host.openExternal(address)}>
          Open tallvine dashboard ↗
        </Button>
      </div>
      {isPending && (
        <p role="status" className="zq-late flex items-center gap-2 text-muted">
          <Spinner aria-hidden />
          Loading organization details…
        </p>
      )}
      {failure && (
        <Callout
          alert
          action={
            <Button size="sm" disabled={isFetching} onClick={() => void refetch()}>
              Retry
            </Button>
          }
        >
          Could not load organization details. {failure}
        </Callout>
      )}
      {orgs.length > 0 && (
        <Field label="Active org">
          <Select
            data-testid="cloud-org"
            value={status?.activeOrgId ?? ''}
            disabled={choice.isPending}
            onChange={({ target }) => choose(target.value)}
          >
            {orgs.map(({ id, name, personal }) => (
              <option key={id} value={id}>
                {name}
                {personal && ' (personal)'}
              </option>
            ))}
          </Select>
        </Field>
      )}
      <p className="zq-hint">
        Shopping lists and inventory use this org. The dashboard shows what is shared, and who can view it.
      </p>
      {choice.isError && <Callout alert>Could not change organization. {errorPayload(choice.error).message}</Callout>}
    </div>
  )
}
