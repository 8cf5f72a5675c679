import { type ComponentType, useEffect, useState } from 'react'

/**
 * A component whose code is loaded when it is first shown, or before that by `preload`. Until it has come there is
 * nothing in its place. React's own `lazy` would keep it back for 300 ms, however quickly it has come.
 */
export function onDemand<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let loaded: ComponentType<Props> | undefined
  const preload = async (): Promise<void> => {
    loaded ??= await load()
  }
  function OnDemand(props: Props) {
    const [Component, setComponent] = useState(() => loaded)
    const [error, setError] = useState<unknown>()
    useEffect(() => {
      preload().then(() => setComponent(() => loaded), setError)
    }, [])
    if (error) throw error
    return Component ? <Component {...props} /> : null
  }
  return Object.assign(OnDemand, { preload })
}
