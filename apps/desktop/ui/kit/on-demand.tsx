import { type ComponentType, type ReactNode, useEffect, useState } from 'react'

/** A part of the page that can't be loaded. After an update the old parts are gone: only a new page knows the new ones. */
export class MissingPart extends Error {}

/**
 * A component whose code is loaded when it is first shown, or before that by `preload`. Until it has come `meanwhile`
 * stands in its place, if that lasts. React's own `lazy` would keep it back for 300 ms, however quickly it has come.
 */
export function onDemand<Props extends object>(load: () => Promise<ComponentType<Props>>, meanwhile?: ReactNode) {
  let loaded: ComponentType<Props> | undefined
  const fetch = async (): Promise<void> => {
    loaded ??= await load()
  }
  function OnDemand(props: Props) {
    const [Component, setComponent] = useState(() => loaded)
    const [error, setError] = useState<MissingPart>()
    useEffect(() => {
      fetch().then(
        () => setComponent(() => loaded),
        (cause: unknown) => setError(new MissingPart('A part of the page can’t be loaded.', { cause })),
      )
    }, [])
    if (error) throw error
    if (Component) return <Component {...props} />
    return (
      meanwhile && (
        <p role="status" className="zq-late p-6 text-muted">
          {meanwhile}
        </p>
      )
    )
  }
  /** What fails now fails again when it is shown, and says so there. */
  const preload = () => fetch().catch(() => {})
  return Object.assign(OnDemand, { preload })
}
