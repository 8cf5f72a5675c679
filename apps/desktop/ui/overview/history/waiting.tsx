import { Spinner } from '../../kit/marks.tsx'

/** Stands where revisions will be. */
export const Waiting = () => (
  <div className="zq-late grid min-h-40 flex-1 place-items-center">
    <Spinner />
  </div>
)
