interface Options {
  /** The database, and the one store in it. */
  name: string
  store: string
  /** What the user reads when the browser gives no reason of its own. */
  messages: { unavailable: string; busy: string; interrupted: string }
}

export type DeviceDatabase = ReturnType<typeof createDeviceDatabase>

/** Values under keys that stay on this device: drafts, with their files, that are too large for the page's plain storage. */
export function createDeviceDatabase({ name, store, messages }: Options) {
  let connection: Promise<IDBDatabase> | undefined
  const forget = () => {
    connection = undefined // the next operation opens again
  }

  const open = () =>
    new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open(name, 1)
      let isLate = false
      request.onupgradeneeded = () => void request.result.createObjectStore(store)
      request.onerror = () => reject(request.error ?? new Error(messages.unavailable))
      request.onblocked = () => {
        isLate = true
        reject(new Error(messages.busy))
      }
      request.onsuccess = () => {
        const database = request.result
        if (isLate) return database.close()
        database.onclose = forget
        database.onversionchange = () => {
          database.close() // another page needs it for itself
          forget()
        }
        resolve(database)
      }
    })

  /** Resolves once the transaction has ended: only then is a value kept. */
  async function run<T>(mode: IDBTransactionMode, start: (values: IDBObjectStore) => IDBRequest<T>): Promise<T> {
    connection ??= open().catch((error: unknown) => {
      forget()
      throw error
    })
    const transaction = (await connection).transaction(store, mode)
    return new Promise((resolve, reject) => {
      const request = start(transaction.objectStore(store))
      transaction.oncomplete = () => resolve(request.result)
      transaction.onerror = () => reject(transaction.error ?? request.error ?? new Error(messages.unavailable))
      transaction.onabort = () => reject(transaction.error ?? new Error(messages.interrupted))
      transaction.commit() // by itself it waits for the page to hear of its request, which one that is closing never does
    })
  }

  return {
    keys: async (): Promise<string[]> => (await run('readonly', (values) => values.getAllKeys())).map(String),
    /** Undefined when there is nothing under the key. */
    read: (key: string): Promise<unknown> => run('readonly', (values) => values.get(key)),
    write: async (key: string, value: unknown): Promise<void> => {
      await run('readwrite', (values) => values.put(value, key))
    },
    remove: (key: string): Promise<void> => run('readwrite', (values) => values.delete(key)),
  }
}
