import { type ComponentType, useEffect, useState } from 'react'

/**
 * A component whose code is loaded when it is first shown; until then there is nothing in its place. React's own `lazy`
 * would keep it back for 300 ms, however quickly it has come.
 */
export function onDemand<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  let loaded: ComponentType<Props> | undefined
  return function OnDemand(props: Props) {
    const [{ Component, error }, setState] = useState<{ Component?: ComponentType<Props>; error?: unknown }>({
      Component: loaded,
    })
    useEffect(() => {
      if (loaded) return
      load().then(
        (component) => {
          loaded = component
          setState({ Component: component })
        },
        (reason: unknown) => setState({ error: reason }),
      )
    }, [])
    if (error) throw error
    return Component ? <Component {...props} /> : null
  }
}
