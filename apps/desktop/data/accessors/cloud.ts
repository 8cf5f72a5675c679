import type { BomSyncInput, CartItemChange, CartItemInput, InventoryItemInput } from '@orvenix/model/shopping'
import { skipToken, useIsMutating, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useAccountKey } from './account-scope.ts'
import { CoreHttpError } from '../connection/http-error.ts'
import { useCoreClient } from '../connection/provider.tsx'
import { cloudKey, type Id, refresh } from '../connection/query-keys.ts'
import type { NamedFile } from '../connection/requests.ts'
import { useChangeSettings } from './service.ts'

// What the core service fetches from the cloud. A failure is not tried again: as a rule, nobody is signed in.

export const shoppingListKey = (projectId: Id) => [...cloudKey, 'shopping-list', projectId] as const
const inventoryKey = [...cloudKey, 'inventory'] as const

/** Whether an account is signed in, and its organisations. */
export function useCloudStatus(enabled = true) {
  const client = useCoreClient()
  return useQuery({
    queryKey: useAccountKey(...cloudKey, 'status', client.baseUrl),
    queryFn: () => client.cloudStatus(),
    enabled,
    staleTime: 30_000,
    // The core service looks at the cloud when somebody asks. What others have changed there it then tells all screens.
    refetchInterval: ({ state }) => (state.data?.signedIn || state.data?.error ? 5000 : false),
    retry: false,
  })
}

/** Changes whose shopping lists and stock are used; null is the personal organisation. Ends when all has been read anew. */
export function useChooseOrganisation() {
  const cache = useQueryClient()
  const { mutateAsync: change } = useChangeSettings()
  return useMutation({
    mutationFn: async (cloudOrgId: string | null) => {
      await change({ cloudOrgId })
      await cache.invalidateQueries({ queryKey: cloudKey })
    },
  })
}

/** Where the account buys. */
export function useCloudDestinations(enabled = true) {
  const client = useCoreClient()
  return useQuery({
    queryKey: useAccountKey(...cloudKey, 'destinations', client.baseUrl),
    queryFn: async () => (await client.cloudDestinations()).destinations,
    enabled,
    staleTime: 60_000,
    retry: false,
  })
}

/** The project's shopping list. Others of the team change it, too. */
export function useShoppingList(projectId: Id, enabled = true) {
  const client = useCoreClient()
  return useQuery({
    queryKey: useAccountKey(...shoppingListKey(projectId), client.baseUrl),
    queryFn: projectId ? () => client.shoppingList(projectId) : skipToken,
    enabled,
    refetchInterval: 15_000,
    retry: false,
  })
}

/** Each change ends when the list has been read again: whoever waits for it sees the new one. */
export function useShoppingListMutations(projectId: Id) {
  const client = useCoreClient()
  const cache = useQueryClient()
  const onSuccess = () => cache.invalidateQueries({ queryKey: shoppingListKey(projectId) })
  const project = () => {
    if (!projectId) throw new Error('no project selected')
    return projectId
  }
  const mutationKey = ['shopping', 'add', projectId]
  return {
    /** Items are on their way into the list, maybe from a screen that is gone. */
    isAdding: useIsMutating({ mutationKey }) > 0,
    create: useMutation({ mutationFn: async () => client.createShoppingList(project()), onSuccess }),
    syncBom: useMutation({
      mutationFn: async (options?: BomSyncInput) => client.syncShoppingBom(project(), options),
      onSuccess,
    }),
    add: useMutation({
      mutationKey,
      mutationFn: async (items: CartItemInput[]) => client.addShoppingItems(project(), items),
      onSuccess,
    }),
    update: useMutation({
      mutationFn: async ({ itemId, patch }: { itemId: string; patch: CartItemChange }) =>
        client.updateShoppingItem(project(), itemId, patch),
      onSuccess,
      onError: (error) => {
        // Somebody else was faster, and has changed or removed the item: that is to be seen before anybody decides.
        if (error instanceof CoreHttpError && [404, 412].includes(error.status)) return onSuccess()
        return undefined
      },
    }),
    remove: useMutation({
      mutationFn: async (itemId: string) => client.removeShoppingItem(project(), itemId),
      onSuccess,
    }),
  }
}

/** The parts that the organisation has in stock. */
export function useInventory(q: string, enabled = true) {
  const client = useCoreClient()
  return useQuery({
    queryKey: useAccountKey(...inventoryKey, q, client.baseUrl),
    queryFn: () => client.searchInventory(q),
    enabled,
    retry: false,
  })
}

const ADD_STOCK = ['inventory', 'add']

/** Whether an item is on its way into the stock, also from a form that is gone. */
export const useIsAddingStock = (): boolean => useIsMutating({ mutationKey: ADD_STOCK }) > 0

export function useInventoryMutations() {
  const client = useCoreClient()
  const cache = useQueryClient()
  const onSuccess = () => refresh(cache, inventoryKey)
  return {
    create: useMutation({
      mutationKey: ADD_STOCK,
      mutationFn: ({ input, image }: { input: InventoryItemInput; image?: NamedFile }) =>
        client.createInventoryItem(input, image),
      onSuccess,
    }),
    adjust: useMutation({
      mutationFn: ({ itemId, delta }: { itemId: string; delta: number }) => client.adjustInventory(itemId, delta),
      onSuccess,
    }),
  }
}
