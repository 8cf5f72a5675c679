import { useEffect, useState } from 'react'

/** Whether something holds, or has held until so long ago. */
export function useLingering(holds: boolean, milliseconds: number): boolean {
  const [lingers, setLingers] = useState(holds)
  if (holds && !lingers) setLingers(true)
  useEffect(() => {
    if (holds) return undefined
    const timer = setTimeout(() => setLingers(false), milliseconds)
    return () => clearTimeout(timer)
  }, [holds, milliseconds])
  return holds || lingers
}
