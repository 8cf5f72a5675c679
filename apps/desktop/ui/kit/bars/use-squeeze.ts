import { type RefObject, useLayoutEffect, useState } from 'react'

/**
 * How many steps a row has to give way until it fits beside its neighbours: it tries none first, and again whenever there
 * may be more room or `content` has changed.
 */
export function useSqueeze(boxRef: RefObject<HTMLElement | null>, most: number, content: string): number {
  const [state, setState] = useState({ steps: 0, content })
  if (state.content !== content) setState({ steps: 0, content })
  const { steps } = state

  useLayoutEffect(() => {
    const box = boxRef.current
    if (box && steps < most && box.scrollWidth > box.clientWidth) setState({ steps: steps + 1, content })
  }, [boxRef, state, steps, most, content])

  useLayoutEffect(() => {
    const box = boxRef.current
    const parent = box?.parentElement
    if (!box || !parent) return undefined
    let room = parent.clientWidth
    const sizes = new ResizeObserver(() => {
      const isSame = parent.clientWidth === room // then a neighbour has taken some of it, or the row itself gave way
      room = parent.clientWidth
      setState((last) => ({ ...last, steps: isSame ? last.steps : 0 }))
    })
    sizes.observe(box)
    sizes.observe(parent)
    return () => sizes.disconnect()
  }, [boxRef])
  return steps
}
