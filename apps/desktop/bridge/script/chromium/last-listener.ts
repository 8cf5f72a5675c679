/** Listens after every listener of the page: by then `defaultPrevented` tells whether the page has used the event. */
export function listenLast<K extends keyof WindowEventMap>(type: K, listener: (event: WindowEventMap[K]) => void) {
  addEventListener(
    type,
    () => {
      removeEventListener(type, listener)
      addEventListener(type, listener)
    },
    true,
  )
}
