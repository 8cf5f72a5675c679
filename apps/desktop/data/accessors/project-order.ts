/*
 * Keeps what the core says about ordering a project in a query of its own, and has it refreshed
 * once an order was started.
 */
import type { OrderVendorId } from '@orvenix/model/orders'
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCoreClient } from '../connection/provider.tsx'
import { type Id, projectDataKey, refreshProjectData } from '../connection/query-keys.ts'

/** Whether the project can be manufactured, and by whom. */
export function useProjectOrder(projectId: Id) {
  const client = useCoreClient()
  return useQuery({
    queryKey: projectDataKey('project-order', projectId),
    queryFn: projectId ? () => client.projectOrder(projectId) : skipToken,
  })
}

/** Answers how to order at the vendor's website. */
export function useStartOrder() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: ({ projectId, vendor }: { projectId: string; vendor: OrderVendorId }) =>
      client.startOrder(projectId, vendor),
    // The name must match the one in the query's key above; otherwise the page would go on showing
    // the state from before the order.
    onSuccess: (_, { projectId }) => refreshProjectData(cache, projectId, 'project-order'),
  })
}
