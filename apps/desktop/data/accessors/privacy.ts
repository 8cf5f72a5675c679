import type { PrivacyScreenState } from '@orvenix/model/privacy'
import { useQuery } from '@tanstack/react-query'
import { useCoreClient } from '../connection/provider.tsx'

/** Whether this installation has to make its privacy choice first. */
export function usePrivacy() {
  const client = useCoreClient()
  return useQuery({ queryKey: ['privacy'], queryFn: () => client.getPrivacy(), staleTime: Infinity, retry: false })
}

/** The answer to that; null while it is awaited. Without one the choice is asked for: nothing may be shared unasked. */
export function privacyScreenRequired({ data, isError }: { data?: PrivacyScreenState; isError: boolean }) {
  return data?.firstInstallScreen ?? (isError || null)
}
